"""readback.py KIND FILE prints an exported table as somebody else's reader sees it: a line for each row,
its cells separated by "|". Texts stand in quotes, numbers and dates (as 2026-03-01) without."""
import csv
import ctypes
import datetime
import html.parser
import io
import subprocess
import sys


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


class ParadoxValue(ctypes.Union):
    _fields_ = [("text", ctypes.c_char_p), ("day", ctypes.c_long), ("number", ctypes.c_double)]


class ParadoxCell(ctypes.Structure):
    _fields_ = [("is_null", ctypes.c_bool), ("type", ctypes.c_int), ("value", ParadoxValue), ("size", ctypes.c_int)]

    def content(self):
        if self.is_null:
            return ""
        text, day = 1, 2
        if self.type == text:
            return self.value.text.decode("cp1252")
        return datetime.date.fromordinal(self.value.day) if self.type == day else self.value.number


def read_db(path):
    library = ctypes.CDLL("libpx.so.0")
    library.PX_new.restype = ctypes.c_void_p
    library.PX_get_field.restype = ctypes.POINTER(ctypes.c_char_p)  # its name comes first
    library.PX_retrieve_record.restype = ctypes.POINTER(ctypes.POINTER(ParadoxCell))
    table = ctypes.c_void_p(library.PX_new())
    assert library.PX_open_file(table, path.encode()) == 0
    columns = range(library.PX_get_num_fields(table))
    records = [library.PX_retrieve_record(table, row) for row in range(library.PX_get_num_records(table))]
    return [[library.PX_get_field(table, column)[0].decode() for column in columns]] + [
        [record[column][0].content() for column in columns] for record in records
    ]


def shown(cell):
    if isinstance(cell, str):
        return '"%s"' % cell.rstrip(" ").replace("\r\n", "\n").replace("\n", " ")
    return "%.10g" % cell if isinstance(cell, (int, float)) else str(cell)


for row in globals()["read_" + sys.argv[1]](sys.argv[2]):
    sys.stdout.buffer.write(("|".join(map(shown, row)) + "\n").encode())
