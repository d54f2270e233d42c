"""readback.py KIND FILE prints an exported table as somebody else's reader sees it: a line for each row,
its cells separated by "|". Texts stand in quotes, numbers and dates (as 2026-03-01) without."""
import csv
import datetime
import html.parser
import io
import subprocess
import sys
import xml.etree.ElementTree


def serial_day(number):
    return datetime.date(1899, 12, 30) + datetime.timedelta(int(number))


def read_csv(path):
    return csv.reader(open(path, encoding="cp1252", newline=""), quoting=csv.QUOTE_NONNUMERIC)


def read_html(path):
    rows, cells = [], []

    class Table(html.parser.HTMLParser):
        def handle_starttag(self, tag, attributes):
            if tag == "tr":
                rows.append([])
            if tag in ("td", "th"):
                cells.clear()

        def handle_data(self, data):
            cells.append(data)

        def handle_endtag(self, tag):
            if tag in ("td", "th"):
                rows[-1].append("".join(cells))

    Table().feed(open(path, encoding="cp1252", newline="").read())
    return rows


def read_dbf(path):
    import dbfread

    table = dbfread.DBF(path)
    assert table.header.numrecords == len(table)
    return [table.field_names] + [record.values() for record in table]


def read_xls(path):
    import xlrd

    book = xlrd.open_workbook(path, logfile=sys.stderr)
    assert book.biff_version == 50
    rows = book.sheet_by_name("Transactions").get_rows()
    return [[serial_day(c.value) if c.ctype == xlrd.XL_CELL_DATE else c.value for c in row] for row in rows]


def read_wk3(path):
    """The converter quotes every cell, cuts numbers to six digits, and begins with headings of its own."""
    text = subprocess.check_output(["wks2csv", "-e", "CP850", "-D", "%Y-%m-%d", path]).decode()
    return list(csv.reader(io.StringIO(text)))[1:]


def read_db(path):
    command = ["ssconvert", "-I", "Gnumeric_paradox:paradox", "-T", "Gnumeric_XmlIO:sax:0", path, "fd://1"]
    for _ in range(60):  # about every second start of this reader fails on a file that the next one reads
        reader = subprocess.run(command, capture_output=True)
        if b"Could not read header" not in reader.stderr:
            break
    reader.check_returncode()
    rows = {}
    for cell in xml.etree.ElementTree.fromstring(reader.stdout).iterfind(".//{*}Cell"):
        value = cell.text or ""
        if cell.get("ValueType") == "40":
            value = float(value)
        rows.setdefault(int(cell.get("Row")), {})[int(cell.get("Col"))] = value
    return [[row.get(column, "") for column in range(len(rows[0]))] for row in rows.values()]


def shown(cell):
    if isinstance(cell, str):
        return '"%s"' % cell.rstrip(" ").replace("\r\n", "\n").replace("\n", " ")
    return "%.10g" % cell if isinstance(cell, (int, float)) else str(cell)


for row in globals()["read_" + sys.argv[1]](sys.argv[2]):
    sys.stdout.buffer.write(("|".join(map(shown, row)) + "\n").encode())
