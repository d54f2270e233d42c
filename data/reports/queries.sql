-- The saved queries of RptQueries.mdb. The tables are those of the database that a run is linked to.
-- A field that a report doesn't ask for costs nothing, so names are looked up, not joined.
-- Only the cards are joined, in views of their own, as many fields follow from them.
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

-- A layout reads the transactions through a view named Fuelings…: by that the runner knows to tell where
-- the archive has a part of the period.

-- The transactions. Thousandths and Cents are whole numbers, so that their sums are exact. Economy counts
-- a distance only where it was found reasonable, with all the fuel that went into it.
CREATE VIEW Fuelings AS
SELECT SiteID, TransNum, Date, Pump, Qty, PPG, Odometer, BadOd, MPG, NetworkTrans, ManualEntry, ManualFix,
       Card1 AS FirstCard, DrvrName AS FirstName, Card2 AS SecondCard, VehcName AS SecondName,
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
       iif(Billed = '', 'No account',
           coalesce((SELECT nullif(Name, '') FROM Account WHERE AcctNum = t.Billed), Billed)) AS Account,
       coalesce((SELECT Name FROM Sites WHERE SiteID = t.SiteID), 'Site ' || SiteID) AS Site,
       coalesce((SELECT Description FROM Products WHERE ProdId = t.ProdId), 'Product ' || ProdId,
                'No product') AS Product,
       (SELECT ReasonText FROM ODReason WHERE ODReason.ODReason = t.ODReason) AS Fault
FROM (SELECT *, iif(AcctNum <> '', AcctNum, ifnull(BasicAcctNum, '')) COLLATE NOCASE AS Billed
      FROM Transactions) AS t;

-- Of several cards that had one number, a vehicle's counts.
CREATE VIEW FormerCards AS
SELECT CardNumber, max(CardType) AS CardType, ifnull(nullif(Name, ''), ShortName) AS Name
FROM CardDeleted GROUP BY CardNumber;

-- Each card number with who has it now and who had it before. Numbers are given out again.
CREATE VIEW Holders AS
SELECT c.CardNumber, c.CardType, c.ShortName, f.CardType AS FormerType,
       iif(c.CardType = 'V', c.Name, iif(f.CardType = 'V', f.Name, NULL)) AS Vehicle,
       iif(c.CardType <> 'V', c.Name, iif(f.CardType <> 'V', f.Name, NULL)) AS Person
FROM (SELECT CardNumber, CardType, ShortName, ifnull(nullif(Name, ''), ShortName) AS Name FROM Card
      UNION ALL
      SELECT CardNumber, NULL, NULL, NULL FROM FormerCards
      WHERE CardNumber NOT IN (SELECT CardNumber FROM Card)) AS c
     LEFT JOIN FormerCards AS f USING (CardNumber);

-- The type that each card had at the fueling, where that is known. A person's card is the one that fueled
-- only if it has the name that the fueling has kept.
CREATE VIEW CardsRead AS
SELECT f.*, a.CardType AS FirstTypeNow, b.CardType AS SecondTypeNow,
       iif(a.CardType = 'V' OR FirstName = a.ShortName, a.CardType, a.FormerType) AS FirstType,
       iif(b.CardType = 'V' OR SecondName = b.ShortName, b.CardType, b.FormerType) AS SecondType,
       a.ShortName AS FirstShortName, a.Vehicle AS FirstVehicle, a.Person AS FirstPerson,
       b.ShortName AS SecondShortName, b.Vehicle AS SecondVehicle, b.Person AS SecondPerson
FROM Fuelings AS f
     LEFT JOIN Holders AS a ON a.CardNumber = FirstCard
     LEFT JOIN Holders AS b ON b.CardNumber = SecondCard;

-- Of two cards one is the vehicle's: the second, unless their types say otherwise. A driver's card can't
-- fuel alone at a pump, so one that seems to, under another name, was a vehicle's then.
CREATE VIEW CardsPlaced AS
SELECT *,
       CASE WHEN SecondTypeNow = 'V' OR SecondType = 'V' THEN FALSE
            WHEN FirstType IS NOT NULL THEN FirstType = 'V'
            WHEN SecondCard <> '' THEN SecondType IS NOT NULL
            ELSE FirstTypeNow = 'D' AND Odometer <> '' AND NOT ManualEntry END AS VehicleFirst
FROM CardsRead;

-- Who fueled what, in whichever order the cards were read. The card of a network is neither a driver's nor
-- a vehicle's; an unknown one that fueled alone counts as a single card. Card1 and Name1 are for the
-- column of the drivers, Card2 and Name2 for that of the vehicles.
CREATE VIEW FuelingsWithCards AS
SELECT *,
       iif(NetworkTrans, NULL, nullif(iif(VehicleFirst, SecondCard, FirstCard), '')) AS DriverCard,
       iif(NetworkTrans, NULL, nullif(iif(VehicleFirst, FirstCard, SecondCard), '')) AS VehicleCard,
       iif(VehicleFirst, ifnull(SecondPerson, SecondName), ifnull(FirstPerson, FirstName)) AS Driver,
       iif(VehicleFirst, ifnull(FirstVehicle, FirstName), ifnull(SecondVehicle, SecondName)) AS Vehicle,
       iif(NetworkTrans, '****' || substr(FirstCard, -4), iif(VehicleFirst, SecondCard, FirstCard)) AS Card1,
       iif(VehicleFirst, FirstCard, SecondCard) AS Card2,
       iif(VehicleFirst, ifnull(SecondName, SecondShortName), ifnull(FirstName, FirstShortName)) AS Name1,
       iif(VehicleFirst, ifnull(FirstName, FirstShortName), ifnull(SecondName, SecondShortName)) AS Name2,
       ifnull(SecondCard, '') = '' AND FirstCard <> '' AND NOT NetworkTrans
           AND coalesce(FirstType, FirstTypeNow, 'S') = 'S' AS IsSingle
FROM CardsPlaced;

-- The same with the card that the odometer belongs to, as domain/odometercard.h has it.
CREATE VIEW FuelingsWithOdometers AS
SELECT *,
       iif(IsSingle, FirstCard, VehicleCard) AS OdometerCard,
       iif(IsSingle, Driver, Vehicle) AS OdometerName
FROM FuelingsWithCards;

-- For lists of single transactions: a name that each row needs is found faster by a join.
CREATE VIEW FuelingsInDetail AS
SELECT f.*, ifnull(p.Description, Product) AS ProductName, iif(a.Name <> '', a.Name, Account) AS AccountName
FROM FuelingsWithCards AS f
     LEFT JOIN Products AS p ON p.ProdId = f.ProdId
     LEFT JOIN Account AS a ON a.AcctNum = f.AcctNum;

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
       ifnull((SELECT Description FROM Products WHERE ProdId = t.ProdId), 'Product ' || ProdId) AS Product,
       CASE Ttype WHEN 1 THEN 'Standard/Primary' WHEN 2 THEN 'Standard/Secondary'
                  WHEN 3 THEN 'Manifold Master' WHEN 4 THEN 'Manifold Slave'
                  WHEN 5 THEN 'Manifold Master/Primary' WHEN 6 THEN 'Manifold Master/Secondary'
                  WHEN 7 THEN 'Blended' ELSE 'Standard' END AS Type
FROM SiteTanks AS t;

-- A delivery that the gauge has reconciled is dated by its start, any other by its end.
CREATE VIEW Deliveries AS
SELECT *, iif(ByStart, DeliveryDate, StartTime) AS Started,
       iif(ByStart, date(DeliveryDate, iif(DeliveryTime < time(DeliveryDate), '+1 day', '+0 days')) || ' '
                        || DeliveryTime, DeliveryDate) AS Ended
FROM (SELECT *, DeliveryTime IS NOT NULL AND StartTime IN (DeliveryDate, time(DeliveryDate)) AS ByStart
      FROM SiteTankDeliveries);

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
