-- The saved queries of RptQueries.mdb. The tables are those of the database that a run is linked to.
-- A field that a report doesn't ask for costs nothing, so names are looked up, not joined.
BEGIN;

-- What the texts of every layout can name.
CREATE VIEW Words AS
SELECT CompanyName AS Company,
       iif(UOM, 'Gallons', 'Liters') AS Unit,
       iif(Distance, 'Miles', 'Kilometers') AS Distance,
       iif(UOM AND Distance, 'MPG', iif(Distance, 'mi', 'km') || iif(UOM, '/gal', '/L')) AS Economy,
       ifnull(Crd1Title, 'Driver/Single Card') AS Card1Title,
       ifnull(Crd2Title, 'Vehicle Card') AS Card2Title,
       ifnull(TranCrd1Short, 'Driver Name') AS Name1Title,
       ifnull(TranCrd2Short, 'Vehicle Name') AS Name2Title,
       ifnull(CrdUser1, 'User 1') AS CardUser1Title,
       ifnull(CrdUser2, 'User 2') AS CardUser2Title
FROM (SELECT 1) LEFT JOIN UserStrings LEFT JOIN SystemSettings LIMIT 1;

CREATE VIEW Accounts AS
SELECT AcctNum, Name, ContName, Address1, Address2, Phone, EMail, OpenDate, LastDate,
       trim(ifnull(City || ', ', '') || ifnull(State || ' ', '') || ifnull(ZipCode, ''), ', ') AS Town,
       (SELECT count(*) FROM Card WHERE Card.AcctNum = Account.AcctNum) AS Cards
FROM Account WHERE NOT Deleted;

CREATE VIEW Cards AS
SELECT CardNumber, CardType, ExpDate, LastDate, Odometer, User1, User2,
       ifnull(AcctNum, '') COLLATE NOCASE AS AcctNum,
       ifnull(nullif(Name, ''), ShortName) AS Name,
       CASE CardType WHEN 'D' THEN 'Driver' WHEN 'V' THEN 'Vehicle' WHEN 'S' THEN 'Single' END AS Type,
       iif(AcctNum <> '', (SELECT Name FROM Account WHERE AcctNum = c.AcctNum), 'No account') AS Account,
       ifnull((SELECT Description FROM CardStatus WHERE StatCode = c.StatCode), StatCode) AS Status,
       (SELECT Description FROM ProdRestriction WHERE ProdRestrictCode = c.ProdRestrictCode) AS Products,
       (SELECT Description FROM QtyRestriction WHERE QtyRestrictCode = c.QtyRestrictCode) AS Quantity
FROM Card AS c;

-- A deleted card has still fueled.
CREATE VIEW CardTypes AS
SELECT CardNumber, CardType FROM Card
UNION ALL
SELECT CardNumber, CardType FROM CardDeleted WHERE CardNumber NOT IN (SELECT CardNumber FROM Card);

CREATE VIEW VehicleCards AS SELECT CardNumber FROM CardTypes WHERE CardType = 'V';
CREATE VIEW PersonalCards AS SELECT CardNumber FROM CardTypes WHERE CardType IN ('D', 'S');
CREATE VIEW SingleCards AS SELECT CardNumber FROM CardTypes WHERE CardType = 'S';

-- Who fueled what. A card of a type that is no longer known counts as what its place says: the first as
-- the driver's, the second as the vehicle's. The card of a network is neither.
CREATE VIEW CardsUsed AS
SELECT *,
       ifnull(nullif(AcctNum, ''), ifnull(BasicAcctNum, '')) COLLATE NOCASE AS Billed,
       CASE WHEN NetworkTrans THEN NULL
            WHEN Card1 IN VehicleCards THEN nullif(Card2, '')
            ELSE nullif(Card1, '') END AS DriverCard,
       CASE WHEN NetworkTrans THEN NULL
            WHEN Card1 IN VehicleCards THEN Card1
            WHEN Card2 NOT IN PersonalCards THEN nullif(Card2, '') END AS VehicleCard
FROM Transactions;

-- The transactions. Thousandths and Cents are whole numbers, so that their sums are exact. Economy counts
-- a distance only where it was found reasonable, with all the fuel that went into it.
CREATE VIEW Fuelings AS
SELECT SiteID, TransNum, Date, Pump, Qty, PPG, Odometer, BadOd, MPG, DriverCard, VehicleCard, Card2,
       NetworkTrans, ManualEntry, ManualFix,
       UserEntry1, UserEntry2, UserEntry3, UserEntry4, UserEntry5, UserEntry6, UserEntry7, UserEntry8,
       UserEntry9,
       Billed AS AcctNum,
       ifnull(ProdId, '') AS ProdId,
       TransTotal AS Amount,
       round(Qty * 1000) AS Thousandths,
       round(TransTotal * 100) AS Cents,
       substr(Date, 1, 10) AS Day,
       substr(Date, 1, 7) || '-01' AS Month,
       iif(MPG > 0, MilesTraveled, NULL) AS Covered,
       iif(MPG > 0, MilesTraveled / MPG, NULL) AS Burned,
       iif(NetworkTrans, '****' || substr(Card1, -4), Card1) AS Card1,
       ifnull(DrvrName, (SELECT ShortName FROM Card WHERE CardNumber = t.Card1)) AS Name1,
       ifnull(VehcName, (SELECT ShortName FROM Card WHERE CardNumber = t.Card2)) AS Name2,
       coalesce((SELECT Name FROM Cards WHERE CardNumber = t.DriverCard), DrvrName) AS Driver,
       coalesce((SELECT Name FROM Cards WHERE CardNumber = t.VehicleCard), VehcName) AS Vehicle,
       iif(Billed = '', 'No account',
           coalesce((SELECT nullif(Name, '') FROM Account WHERE AcctNum = t.Billed), Billed)) AS Account,
       coalesce((SELECT Name FROM Sites WHERE SiteID = t.SiteID), 'Site ' || SiteID) AS Site,
       coalesce((SELECT Description FROM Products WHERE ProdId = t.ProdId), 'Product ' || ProdId,
                'No product') AS Product,
       (SELECT ReasonText FROM ODReason WHERE ODReason.ODReason = t.ODReason) AS Fault
FROM CardsUsed AS t;

CREATE VIEW Sites AS
SELECT SiteId AS SiteID, Address1, Address2, Phone1,
       coalesce(nullif(Name, ''), nullif(ShortName, ''), 'Site ' || SiteId) AS Name,
       trim(ifnull(City || ', ', '') || ifnull(State || ' ', '') || ifnull(ZipCode, ''), ', ') AS Town,
       (SELECT Description FROM SystemTypes WHERE SysCode = Site.System) AS Controller,
       (SELECT Name FROM FuelProviders WHERE FuelProvId = Site.FuelProvId) AS Provider,
       (SELECT Gauge FROM SiteGauge JOIN GaugeTypes ON GID = GaugeType
        WHERE SiteGauge.SiteID = Site.SiteId) AS Gauge
FROM Site;

CREATE VIEW Tanks AS
SELECT SiteID, TankID, ProdId,
       (SELECT Name FROM Sites WHERE SiteID = t.SiteID) AS Site,
       (SELECT Description FROM Products WHERE ProdId = t.ProdId) AS Product,
       CASE Ttype WHEN 1 THEN 'Standard/Primary' WHEN 2 THEN 'Standard/Secondary'
                  WHEN 3 THEN 'Manifold Master' WHEN 4 THEN 'Manifold Slave'
                  WHEN 5 THEN 'Manifold Master/Primary' WHEN 6 THEN 'Manifold Master/Secondary'
                  WHEN 7 THEN 'Blended' ELSE 'Standard' END AS Type
FROM SiteTanks AS t;

CREATE VIEW Hoses AS
SELECT SiteId AS SiteID, Pump, column1 AS Hose,
       CASE column1 WHEN 1 THEN Hose1 WHEN 2 THEN Hose2 WHEN 3 THEN Hose3 WHEN 4 THEN Hose4
                    WHEN 5 THEN Hose5 WHEN 6 THEN Hose6 WHEN 7 THEN Hose7 ELSE Hose8 END AS TankID
FROM SitePumps, (VALUES (1), (2), (3), (4), (5), (6), (7), (8));

CREATE VIEW Questions AS
SELECT PromptId, Prompt,
       ' ' || upper(Prompt) || ' ' GLOB '*[^A-Z]PIN[^A-Z]*' OR Prompt LIKE '%PASSWORD%' OR Prompt LIKE '%SSN%'
           OR Prompt LIKE '%SOCIAL SEC%' AS IsSecret
FROM Prompts;

COMMIT;
