/*
 * Keeps the protocol's codes in one macro list and declares what builds and reads the messages
 * made of them. The list is expanded twice with different NAMED and PLAIN macros: here into
 * enumerators, and in protocol.cpp into the rows that protocolName and protocolText search. A
 * sender joins a code and its fields with protocolMessage; a receiver gets the code back with
 * protocolCode and the fields with GetField. Both sides depend on the same layout, so a change to
 * the separator or to the width of the code has to be made in all three functions.
 */
#pragma once

#include <QString>

/// The messages between the programs. A message is text of ";"-separated fields without quoting; the
/// first is a three-digit code. 001 to 399 ask or tell something, 501 to 523 answer, and the answer
/// 502 carries one of the error numbers from 901 on; with 987 comes the number that the controller gives
/// itself.
///
/// Every code, its name and its text stand in this one table. `NAMED` codes are also enumerators.
#define HALCYON_PROTOCOL(NAMED, PLAIN)                                 \
    NAMED(1, CMD_OPEN_CONSOLE, "")                                     \
    NAMED(2, CMD_OPEN_HC, "Open request from HC")                      \
    NAMED(3, CMD_OPEN_SCHEDULER, "")                                   \
    NAMED(102, CMD_CONNECT, "Connect using modem")                     \
    NAMED(103, CMD_LOGON, "Log onto external device")                  \
    NAMED(104, CMD_SYS_BACK, "System Backup")                          \
    NAMED(105, CMD_SYS_RESTORE, "System Restore")                      \
    NAMED(106, CMD_CARD_BACK, "Card Backup")                           \
    NAMED(107, CMD_UPDATE_CARD, "Card Update")                         \
    PLAIN(108, "Not Used")                                             \
    NAMED(109, CMD_GET_FILE, "Get File from TW6100")                   \
    NAMED(110, CMD_SEND_FILE, "Send File to TW6100")                   \
    NAMED(111, CMD_SEND_CARD, "Send Card to TW6100")                   \
    NAMED(112, CMD_CANCEL, "Cancel current command")                   \
    NAMED(113, CMD_DISCONNECT_PORT, "Disconnect COM port")             \
    NAMED(114, CMD_OPEN_TERMINAL, "Open terminal")                     \
    NAMED(115, CMD_LOGOFF, "Log off request")                          \
    NAMED(116, CMD_PROCESS_FILE, "Process command")                    \
    NAMED(117, CMD_CARD_RESTORE, "Card Restore")                       \
    NAMED(118, CMD_ATG_POLL, "")                                       \
    NAMED(149, CMD_CLOSE, "Close Server")                              \
    NAMED(150, MSG_TERMINAL_CLOSED, "Terminal Closed")                 \
    NAMED(151, MSG_SERVER_CLOSED, "ComSrvr Closed")                    \
    NAMED(152, MSG_SERVER_DISCONNECTED, "ComSrvr Disconnected")        \
    NAMED(161, MSG_INACTIVE_TIMEOUT, "ComSrvr Inactive Timeout")       \
    PLAIN(162, "")                                                     \
    NAMED(200, CMD_OPEN_SERVER, "Open ComSrvr")                        \
    NAMED(201, CMD_CAPTURE, "Transaction Capture")                     \
    NAMED(203, CMD_SEND, "Send string to port")                        \
    NAMED(204, CMD_BATCH_MODE, "Put ComSrvr in batch mode")            \
    NAMED(205, CMD_PAUSE, "Pause 'n' seconds")                         \
    NAMED(206, CMD_WAITFOR, "Wait for specific string to be received") \
    NAMED(207, CMD_HANGUP, "Issue Hang up")                            \
    NAMED(208, CMD_SET_RETRIES, "Set number of retries")               \
    NAMED(209, CMD_SET_TIMEOUT, "Set timeout value")                   \
    NAMED(210, CMD_SET_DELAY, "Set transmission delay")                \
    NAMED(211, CMD_QUERY_ACTIVE, "Query ComSrvr if Active")            \
    NAMED(212, CMD_DETLOG_ON, "Turn on Detail Log")                    \
    NAMED(213, CMD_DETLOG_OFF, "Turn off Detail Log")                  \
    NAMED(214, CMD_SET_IATIMEOUT, "")                                  \
    NAMED(215, CMD_QUERY_BUSY, "")                                     \
    NAMED(216, CMD_PASSTHRU_OPEN, "")                                  \
    NAMED(217, CMD_PASSTHRU_CLOSE, "")                                 \
    NAMED(250, CMD_CAPFILE_ON, "Turn on Capture file")                 \
    NAMED(251, CMD_CAPFILE_OFF, "Turn off Capture file")               \
    PLAIN(254, "Not Used")                                             \
    NAMED(255, MSG_CMDFILE_COMPLETE, "CMD file complete")              \
    NAMED(300, CMD_SHOW_REPORTER, "")                                  \
    NAMED(301, CMD_OPEN_DESIGNER, "")                                  \
    NAMED(302, CMD_OPEN_CANNED, "")                                    \
    NAMED(304, CMD_OPEN_CANNED_ERR, "")                                \
    NAMED(305, CMD_OPEN_USER, "")                                      \
    NAMED(399, MSG_REPORTER_CLOSING, "")                               \
                                                                       \
    NAMED(501, RSP_OK, "Ok Response")                                  \
    NAMED(502, RSP_ERR, "Err Response")                                \
    NAMED(503, RSP_PORT_INITED, "Port Initialized")                    \
    NAMED(504, RSP_DIALING, "Dialing")                                 \
    NAMED(505, RSP_CONNECTED, "Connected")                             \
    PLAIN(506, "Password 1 Accepted")                                  \
    PLAIN(507, "Password 2 Accepted")                                  \
    PLAIN(508, "Password 3 Accepted")                                  \
    NAMED(509, RSP_STARTED, "Process Started")                         \
    PLAIN(510, "Records Processed")                                    \
    NAMED(511, RSP_COMPLETED, "Completed")                             \
    PLAIN(512, "Currently Connected")                                  \
    PLAIN(513, "LogOn New Name, Not Used")                             \
    NAMED(514, RSP_CMDFILE_BUSY, "Processing CMD file")                \
    NAMED(515, RSP_CMDFILE_DONE, "CMD file complete")                  \
    NAMED(516, RSP_LOGGED_ON, "Logged On")                             \
    PLAIN(517, "Poll Complete")                                        \
    PLAIN(518, "Current Process Aborted")                              \
    NAMED(519, RSP_BUSY, "ComSrvr Busy")                               \
    PLAIN(520, "ComSrvr Re-Dail attempt")                              \
    NAMED(521, RSP_IN_PROGRESS, "ComSrvr Process Inprogress")          \
    NAMED(522, RSP_PORT_OPENED, "")                                    \
    NAMED(523, RSP_PORT_CLOSED, "")                                    \
                                                                       \
    PLAIN(901, "Module not initialized")                               \
    NAMED(902, ERR_FILE_OPEN, "File Open Error")                       \
    PLAIN(903, "Port is not initialized")                              \
    NAMED(904, ERR_PORT_CONFIG, "Port config error")                   \
    NAMED(905, ERR_PORT_TIMEOUT, "COM port time out")                  \
    NAMED(906, ERR_PORT, "COM port error")                             \
    NAMED(907, ERR_MODEM, "Modem error")                               \
    NAMED(908, ERR_LOGON, "Logon process fail")                        \
    PLAIN(909, "Password failed")                                      \
    NAMED(910, ERR_RECORD_CRC, "QX7 CRC error")                        \
    PLAIN(911, "TW61 CRC error")                                       \
    NAMED(912, ERR_DEVICE, "Memory allocation Err")                    \
    NAMED(913, ERR_OTHER_SITE, "")                                     \
    PLAIN(914, "Not Connected, Terminal Open Err")                     \
    PLAIN(915, "Unknown terminal error occurred")                      \
    NAMED(916, ERR_CMDFILE_COMMAND, "Unknown command CMD file")        \
    NAMED(917, ERR_LINK_LOST, "Modem disconnected")                    \
    NAMED(918, ERR_TERMINAL_OPEN, "Terminal currently in use")         \
    NAMED(919, ERR_FILE_READ, "File read error")                       \
    NAMED(920, ERR_FILE_WRITE, "File write error")                     \
    NAMED(921, ERR_WAITFOR, "Timeout on WAITFOR")                      \
    PLAIN(922, "Prompt Recvd, No WAITFOR")                             \
    NAMED(923, ERR_REPORTER_BUSY, "Server App. Busy")                  \
    NAMED(925, ERR_MODEM_BUSY, "Modem, busy detect")                   \
    NAMED(926, ERR_CONNECTION, "Connection Failed")                    \
    NAMED(927, ERR_ABORTED, "Operation aborted")                       \
    NAMED(928, ERR_FILE_EMPTY, "Input file is empty")                  \
    NAMED(929, ERR_FILE_INVALID, "Invalid input file")                 \
    PLAIN(930, "Invalid card update header")                           \
    PLAIN(931, "Invalid WaitFor value")                                \
    NAMED(932, ERR_INTERNAL, "ComSrvr Internal Err")                   \
    NAMED(933, ERR_NO_HEADER, "Header not received from DRU")          \
    PLAIN(934, "TAPI PlaceCall failure")                               \
    NAMED(935, ERR_NOT_LOGGED_ON, "No longer logged in")               \
    PLAIN(936, "Bad Pre-dial String")                                  \
    PLAIN(937, "Bad Post-dail String")                                 \
    PLAIN(938, "Bad string in CMD_SEND")                               \
    NAMED(939, ERR_NOT_SUPPORTED, "")                                  \
    PLAIN(940, "Tallix, Can't find query")                             \
    PLAIN(941, "Tallix, Can't open query")                             \
    NAMED(942, ERR_NO_LAYOUT, "Tallix, Can't open canned report")      \
    NAMED(943, ERR_REPORT_LINK, "Tallix, Can't find or link database") \
    NAMED(944, ERR_REPORT, "Tallix, Can't view or print report")       \
    NAMED(945, ERR_NO_REPORT_DATA, "Tallix, No report data available") \
    NAMED(946, ERR_NO_REPORT_PAGES, "Tallix, Report has no pages")     \
    NAMED(947, ERR_RECONCILE, "Tallix, Can't reconcile the tanks")     \
    NAMED(950, ERR_SYSTEM_TYPE, "")                                    \
    NAMED(951, ERR_NOT_CONNECTED, "")                                  \
    NAMED(954, ERR_OUT_OF_RANGE, "")                                   \
    NAMED(956, ERR_SET_RETRIES, "")                                    \
    NAMED(957, ERR_SET_TIMEOUT, "")                                    \
    NAMED(958, ERR_SET_DELAY, "")                                      \
    NAMED(959, ERR_UNKNOWN_ANSWER, "")                                 \
    NAMED(960, ERR_RECORD_RETRIES, "")                                 \
    NAMED(961, ERR_PARSE, "")                                          \
    NAMED(962, ERR_CARD_SORT, "")                                      \
    NAMED(963, ERR_NO_DIAL_TONE, "")                                   \
    NAMED(964, ERR_NO_CARRIER, "")                                     \
    NAMED(965, ERR_NO_ANSWER, "")                                      \
    NAMED(966, ERR_MODEM_SILENT, "")                                   \
    NAMED(968, ERR_CLEAR_SILENT, "")                                   \
    NAMED(969, ERR_FONT_SIZE, "")                                      \
    NAMED(970, ERR_BANK_MASK, "")                                      \
    NAMED(971, ERR_CLEAR_DATE, "")                                     \
    NAMED(972, ERR_SERVER_ENDING, "")                                  \
    NAMED(973, ERR_MODEM_PASSWORD, "")                                 \
    NAMED(975, ERR_MAIN_PASSWORD, "")                                  \
    NAMED(976, ERR_RECORD_REFUSED, "")                                 \
    NAMED(977, ERR_CONTROLLER_MEMORY, "")                              \
    NAMED(978, ERR_NETWORK_TRANSACTIONS, "")                           \
    NAMED(979, ERR_NO_FIELD_LETTERS, "")                               \
    NAMED(980, ERR_OTHER_LINE, "")                                     \
    NAMED(981, ERR_GAUGE_LOGON, "")                                    \
    NAMED(982, ERR_GAUGE_CHECKSUM, "")                                 \
    NAMED(983, ERR_NO_DEVICE, "")                                      \
    NAMED(984, ERR_SAVE_SETTINGS, "")                                  \
    NAMED(985, ERR_PASSTHROUGH, "")                                    \
    NAMED(986, ERR_GAUGE_TIMEOUT, "")                                  \
    NAMED(987, ERR_SITE_NUMBER, "")                                    \
    NAMED(998, ERR_UNKNOWN_COMMAND, "Unknown command")                 \
    NAMED(999, ERR_UNKNOWN_RESPONSE, "Unknown response")

// The enumeration is unscoped, so its members convert to int by themselves and can be passed
// straight to protocolMessage or compared with the result of protocolCode. Its names land in the
// surrounding scope, and one used twice in the list doesn't compile. A number used twice does
// compile, and the lookups then find the first row alone. With members from 1 to 999 and no fixed
// underlying type, it can hold 0 to 1023. The -1 of protocolCode lies outside that range, so keep
// a received code as an int until it has been checked.
enum ProtocolCode {
// Takes the first two arguments and drops the text: the entry for 102 becomes "CMD_CONNECT =
// 102,". The comma after the last entry is allowed in an enumeration. The macro has to be
// undefined again below, because protocol.cpp defines the same name with another body, which would
// clash with a definition still in force.
#define HALCYON_NAMED(code, name, text) name = code,
// Expands to nothing, so a code such as 108 gets no enumerator. It still has its row in the lookup
// table, and protocolText(108) gives "Not Used". To use such a code by name, turn its entry into a
// NAMED one and give it an identifier; its number and text can stay.
#define HALCYON_PLAIN(code, text)
    // Since each enumerator carries its own number, the order of the entries has no effect and a
    // new one doesn't shift the others. The list is a single logical line held together by
    // backslashes. An entry without the backslash would end the macro early, and a "//" comment
    // inside would swallow the entries after it.
    HALCYON_PROTOCOL(HALCYON_NAMED, HALCYON_PLAIN)
#undef HALCYON_NAMED
#undef HALCYON_PLAIN
};

// An empty result has two causes that the caller can't tell apart: the code is a PLAIN one, such
// as 506, or it isn't in the list at all, such as 400. The search walks the list from its start
// and returns a new string for each call.
QString protocolName(int code);  // "CMD_CAPTURE"; empty where the code has none
// Having a name doesn't mean having a text: 913 is ERR_OTHER_SITE but its text is empty. Whoever
// shows the result to an operator needs something to fall back on, for instance the number itself.
QString protocolText(int code);  // what an operator reads; empty where the code has none

/// A message of a code and the fields after it.
template <class... Fields>
QString protocolMessage(int code, const Fields &...fields) {
    // The code is padded to three digits, and the fold then appends the fields from left to right,
    // each with its separator in front: code 502 with the field "905" gives "502;905", and code 2
    // without fields gives "002". An empty field keeps its place, so the numbers of those behind
    // it don't change. A ";" inside a field isn't escaped, and GetField would see two fields
    // there. Padding doesn't shorten either: a code of four digits would go out whole, and
    // protocolCode would answer -1 for it.
    return (QStringLiteral("%1").arg(code, 3, 10, QLatin1Char('0')) + ... +
            (QLatin1Char(';') + QString(fields)));
}

/// Field n of a message, counted from the code at 0; empty where the message has no such field.
QString GetField(const QString &message, int number);
// The three digits must be followed by the end or by ";": "102" and "102;5" give 102, while
// "1022", "12;5" and an empty message give -1. Whether the code is in the list isn't checked, so
// "400" gives 400 and the receiver has to deal with codes it doesn't know.
int protocolCode(const QString &message);  // -1 for a message that doesn't begin with a code

/// The flags that travel with a message; the first bit puts it into the receiver's queue, and the
/// second starts the receiver where it isn't running.
enum SendFlags { SendImmediate = 4, SendQueued = 5, SendImmediateStarting = 6, SendQueuedStarting = 7 };

/// The names of the programs' message sockets.
namespace SocketName {
// Inline makes the array one object for the whole program; a constexpr array without it would be a
// separate copy in each source file that includes the header.
inline constexpr char Server[] = "Gantry";
// This name begins with the whole of Server's, so the two have to be compared in full and not by
// their beginning.
inline constexpr char CommandFiles[] = "GantryCMD";
// The texts of 940 to 947 begin with the same word, but they are written out in the list. Changing
// the name here doesn't change them.
inline constexpr char Reporter[] = "Tallix";
}  // namespace SocketName
