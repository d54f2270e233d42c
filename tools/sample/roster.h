/*
 * Holds the sample's fixed cast as constant tables, from which the database rows and the simulated
 * traffic are made. The tables refer to each other by plain numbers that nothing checks: an
 * account is a department's number, and a vehicle's depot is a depot's id. Some code also picks
 * entries by position, so a new entry belongs at the end of its table.
 */
#pragma once

#include "domain/controllers.h"
#include "tools/simsite/setup.h"

/// Who and what the sample fleet is. All of it is made up.
namespace sample {

inline constexpr int Unleaded = 1, Diesel = 4;  // of the table Products

// The ids must run from 1 without gaps, since a depot is found at index id - 1: Harbor Depot, with
// id 2, is depots[1]. Without a system given, a depot is an R410.
struct Depot {
    int id;
    const char *name, *address, *city, *zipCode;
    int system = SystemCode::R410;  // of the table SystemTypes

    bool isR410() const { return system == SystemCode::R410; }
};
inline constexpr Depot depots[] = {
    {1, "North Yard", "400 Quarry Lane", "Mill Valley", "97010"},
    {2, "Harbor Depot", "7 Pier Street", "Alder Bay", "97001"},
    {3, "Transit Center", "2150 Orchard Road", "Mill Valley", "97012", 4},  // with bank cards and prompts
};

// The number becomes the account number, padded to four digits. It also sets the last digits of
// the phone number and the age of the account in months, so a change to it moves all three.
struct Department {
    int number;
    const char *name, *shortName, *contact, *address;  // only the R7300 knows the short name
};
inline constexpr Department departments[] = {
    {10, "Public Works", "WORKS", "Alice Rivera", "12 Civic Plaza"},
    {20, "Fire and Rescue", "FIRE", "Jonas Holm", "1 Station Road"},
    {30, "Valley Transit", "TRANSIT", "Lea Dubois", "2150 Orchard Road"},
    {40, "Parks and Recreation", "PARKS", "Mika Berg", "5 Meadow Way"},
    {50, "Harbor Authority", "HARBOR", "Ruth Adeyemi", "7 Pier Street"},
};

struct Driver {
    // Short names here have at most nine characters, and longer ones are cut: "N KOWALSK".
    const char *card, *name, *shortName;
    // Must be the number of a department, because the card is filed and counted under it.
    int account;
    const char *status = "00";  // of the table CardStatus
};
inline constexpr Driver drivers[] = {
    {"1001", "Alice Rivera", "A RIVERA", 10},   {"1002", "Tom Okafor", "T OKAFOR", 10},
    {"1003", "Nina Kowalski", "N KOWALSK", 10}, {"1004", "Jonas Holm", "J HOLM", 20},
    {"1005", "Grace Tanaka", "G TANAKA", 20},   {"1006", "Lea Dubois", "L DUBOIS", 30},
    {"1007", "Sam Whitaker", "S WHITAKE", 30},  {"1008", "Ines Duarte", "I DUARTE", 30},
    {"1009", "Ruth Adeyemi", "R ADEYEMI", 50},  {"1010", "Carl Jensen", "C JENSEN", 50},
    {"1011", "Peter Lund", "P LUND", 10, "12"}, {"1012", "Amy Chen", "A CHEN", 30, "05"},
};

/// A vehicle card fuels together with a driver of its account, a single card alone.
struct Vehicle {
    const char *card;
    // Decides the letter that the card is stored with, "S" for Single and "V" otherwise, and
    // whether it gets its own PIN.
    simsite::Card::Type type;
    const char *name, *shortName;
    int account;  // 0: none
    int depot, product;
    int gallons, days;  // it takes about so much, so often
    // With the gallons this gives the distance between two fuellings: 80 gallons at 7 miles each
    // are about 560 miles.
    int mpg, odometer;  // 0: it has no odometer
    // Letters in the order in which they are asked. Each needs its answers in
    // History::answerPrompts. Use an empty text for none and not a null pointer, as the first
    // character is read without a check.
    const char *prompts = "";
};
inline constexpr auto Paired = simsite::Card::Vehicle, Single = simsite::Card::Single;
// The history takes the vehicles at index 6 and 10 for its entries by hand, so inserting one
// before them changes who has been on the road.
inline constexpr Vehicle vehicles[] = {
    {"2001", Paired, "Dump Truck 12", "TRUCK 12", 10, 1, Diesel, 48, 2, 6, 84211},
    {"2002", Paired, "Dump Truck 14", "TRUCK 14", 10, 1, Diesel, 48, 3, 6, 61730},
    {"2003", Paired, "Street Sweeper 2", "SWEEPER 2", 10, 1, Diesel, 32, 3, 4, 23904},
    {"2004", Paired, "Pickup 21", "PICKUP 21", 10, 1, Unleaded, 21, 2, 17, 45388},
    {"2005", Paired, "Ladder Engine 3", "ENGINE 3", 20, 2, Diesel, 40, 4, 5, 40118},
    {"2006", Paired, "Ambulance 1", "MEDIC 1", 20, 2, Diesel, 26, 2, 11, 97452},
    {"2007", Paired, "Chief's Car", "CHIEF", 20, 2, Unleaded, 15, 3, 22, 18067},
    {"2008", Paired, "Bus 41", "BUS 41", 30, 3, Diesel, 55, 2, 5, 220455, "I"},
    {"2009", Paired, "Bus 42", "BUS 42", 30, 3, Diesel, 55, 2, 5, 198310, "I"},
    {"2010", Paired, "Shuttle 7", "SHUTTLE 7", 30, 3, Unleaded, 24, 2, 12, 73526, "IH"},
    {"2011", Paired, "Container Tractor 5", "TRACTOR 5", 50, 3, Diesel, 80, 4, 7, 310842, "GHIJKLMNE"},
    {"2012", Paired, "Harbor Van 9", "VAN 9", 50, 2, Unleaded, 19, 2, 16, 52971},
    {"3001", Single, "Mika Berg", "M BERG", 40, 1, Unleaded, 17, 3, 19, 22019},
    {"3002", Single, "Omar Haddad", "O HADDAD", 40, 3, Unleaded, 13, 4, 28, 36540},
    {"3003", Single, "Mowers and Saws", "MOWERS", 40, 1, Unleaded, 9, 5, 0, 0},
    {"3004", Single, "Workshop", "WORKSHOP", 0, 2, Diesel, 6, 9, 0, 0},
};

}  // namespace sample
