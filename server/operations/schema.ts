/** Tables for rooms and machines, their daily works, and the rules by which these are planned. */
export const worksSchema = `
  -- Settings of a quorl for cleaning rooms ("housekeeping") and for maintenance ("ppm").
  CREATE TABLE workModules (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    flavour TEXT NOT NULL CHECK (flavour IN ('housekeeping', 'ppm')),
    settings TEXT NOT NULL DEFAULT '{}', -- JSON
    PRIMARY KEY (quorlID, flavour)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE routines (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    flavour TEXT NOT NULL,
    type TEXT NOT NULL, -- "housekeeping" for cleaning, "inspection", "guestService" ...
    name TEXT NOT NULL,
    isEnabled INTEGER NOT NULL DEFAULT 1,
    stepGroup TEXT NOT NULL, -- routines of the same group are planned and shown together
    followUpID INTEGER REFERENCES routines ON DELETE SET NULL, -- next routine, such as inspection after cleaning
    leastTime INTEGER NOT NULL DEFAULT 0 -- minimum duration of a work, in seconds
  ) STRICT;
  CREATE INDEX routinesOfQuorl ON routines (quorlID, flavour);

  -- Users who do the works of a routine.
  CREATE TABLE routineStaff (
    routineID INTEGER NOT NULL REFERENCES routines ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    capacity INTEGER NOT NULL, -- credits per day
    sections TEXT NOT NULL DEFAULT '[]', -- JSON: IDs of the sections where the user works; empty: all
    PRIMARY KEY (routineID, userID)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE workSections (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    name TEXT NOT NULL
  ) STRICT;
  CREATE INDEX sectionsOfQuorl ON workSections (quorlID);

  CREATE TABLE assets (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    name TEXT NOT NULL,
    description TEXT NOT NULL DEFAULT '',
    supplier TEXT NOT NULL DEFAULT '',
    purchaseCost REAL,
    purchaseDate INTEGER, -- days since 1970, as are the next three
    firstUseDate INTEGER,
    warrantyEnd INTEGER,
    endOfLife INTEGER,
    locationID INTEGER, -- node in the tree of locations
    meta TEXT NOT NULL DEFAULT '{}', -- JSON: details about the location
    status TEXT NOT NULL DEFAULT '[]', -- JSON: strings
    assetTypeID INTEGER, -- node in the tree of asset types
    customFieldPoolID INTEGER,
    measurementType TEXT NOT NULL DEFAULT 'meterReading',
    counterType TEXT, -- NULL without a counter
    counterUnit TEXT,
    counterValue REAL, -- first reading
    counterFactor REAL NOT NULL DEFAULT 1,
    decimalCount INTEGER NOT NULL DEFAULT 0,
    replacedAssetID INTEGER REFERENCES assets ON DELETE SET NULL,
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    lastChange INTEGER NOT NULL,
    words TEXT NOT NULL, -- normalised text for the search
    sortName TEXT NOT NULL -- name for sorting, with 2 before 10
  ) STRICT;
  CREATE INDEX assetsOfQuorl ON assets (quorlID, lastChange);
  CREATE INDEX assetsOfType ON assets (assetTypeID);
  CREATE INDEX assetsByPool ON assets (customFieldPoolID);

  -- The root of the tree of asset types is the quorl.
  INSERT INTO treeNodes (tree, quorlID, parentID, name, fields, createTime)
    SELECT 'assetTypes', ID, NULL, name, '{}', createTime FROM quorls;

  -- Counter readings of assets.
  CREATE TABLE assetMeasurements (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    assetID INTEGER NOT NULL REFERENCES assets ON DELETE CASCADE,
    value REAL NOT NULL,
    measurementTime INTEGER NOT NULL,
    createrID INTEGER NOT NULL REFERENCES users,
    editorID INTEGER REFERENCES users, -- user who last corrected it
    editTime INTEGER,
    responseID INTEGER -- checklist answer that contained it
  ) STRICT;
  CREATE INDEX measurementsOfAsset ON assetMeasurements (assetID, measurementTime);
  CREATE UNIQUE INDEX measurementsByResponse ON assetMeasurements (responseID) WHERE responseID IS NOT NULL;

  -- Places where work is done: rooms, common areas and assets.
  CREATE TABLE workUnits (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    type TEXT NOT NULL CHECK (type IN ('location', 'asset')),
    objID INTEGER NOT NULL, -- ID of the location or asset
    name TEXT NOT NULL,
    roomType TEXT NOT NULL DEFAULT 'room' CHECK (roomType IN ('room', 'commonArea')),
    sectionID INTEGER REFERENCES workSections ON DELETE SET NULL,
    isActive INTEGER NOT NULL DEFAULT 1,
    housekeepingStatus TEXT NOT NULL DEFAULT 'qv_state_unknown',
    frontOfficeStatus TEXT NOT NULL DEFAULT 'fo_state_unknown',
    isDnd INTEGER NOT NULL DEFAULT 0,
    isShared INTEGER NOT NULL DEFAULT 0,
    lastUse INTEGER -- last day with a guest, as days since 1970
  ) STRICT;
  CREATE UNIQUE INDEX unitsOfQuorl ON workUnits (quorlID, type, objID);
  CREATE INDEX unitsOfSection ON workUnits (sectionID);

  -- Types of rooms and common areas, and maintenance schedules of assets.
  CREATE TABLE roomTypes (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    flavour TEXT NOT NULL,
    name TEXT NOT NULL,
    taskFor TEXT NOT NULL CHECK (taskFor IN ('guestRooms', 'commonAreas', 'assets')),
    assetTypeID INTEGER,
    options TEXT NOT NULL DEFAULT '{}', -- JSON
    recipients TEXT NOT NULL DEFAULT '[]', -- JSON: "u_" with a user ID, or "g_" with a group ID
    timing TEXT -- JSON: when the work is due; NULL: every day
  ) STRICT;
  CREATE INDEX roomTypesOfQuorl ON roomTypes (quorlID, flavour);

  CREATE TABLE roomTypeUnits (
    roomTypeID INTEGER NOT NULL REFERENCES roomTypes ON DELETE CASCADE,
    unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
    PRIMARY KEY (roomTypeID, unitID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX roomTypesOfUnit ON roomTypeUnits (unitID);

  -- Works of a routine for a room type. workSettings has the details for arrivals, stays and departures.
  CREATE TABLE settingGroups (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    roomTypeID INTEGER NOT NULL REFERENCES roomTypes ON DELETE CASCADE,
    routineID INTEGER NOT NULL REFERENCES routines ON DELETE CASCADE,
    isActive INTEGER NOT NULL DEFAULT 1
  ) STRICT;
  CREATE UNIQUE INDEX settingGroupsOfRoomType ON settingGroups (roomTypeID, routineID);
  CREATE INDEX settingGroupsOfRoutine ON settingGroups (routineID);

  CREATE TABLE workSettings (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    settingGroupID INTEGER NOT NULL REFERENCES settingGroups ON DELETE CASCADE,
    settingCondition TEXT NOT NULL CHECK (settingCondition IN ('checkin', 'stay', 'checkout', 'commonArea')),
    priority INTEGER,
    credits REAL NOT NULL DEFAULT 0,
    checklistID INTEGER REFERENCES checklists ON DELETE SET NULL
  ) STRICT;
  CREATE UNIQUE INDEX settingsOfGroup ON workSettings (settingGroupID, settingCondition);

  CREATE TABLE workLabels (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    flavour TEXT NOT NULL,
    name TEXT NOT NULL,
    color TEXT NOT NULL,
    role TEXT, -- set for labels with built-in rules
    activationStatus TEXT NOT NULL CHECK (activationStatus IN ('new', 'activated', 'deactivated')),
    createrType TEXT, -- "apiCustomer": represents a value from the reservation system
    createrID INTEGER,
    priority INTEGER,
    defaultCredits REAL NOT NULL DEFAULT 0,
    checklistID INTEGER REFERENCES checklists ON DELETE SET NULL,
    activeRoutines TEXT NOT NULL DEFAULT '{}', -- JSON: where the label is active, by routine and condition
    roomTypes TEXT, -- JSON: IDs; NULL: all
    options TEXT NOT NULL DEFAULT '{}', -- JSON
    version INTEGER NOT NULL DEFAULT 1 -- increases with every change
  ) STRICT;
  CREATE INDEX labelsOfQuorl ON workLabels (quorlID, flavour);

  CREATE TABLE stays (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
    state TEXT NOT NULL DEFAULT 'expected' CHECK (state IN ('expected', 'here', 'left')),
    arrival INTEGER NOT NULL, -- days since 1970
    departure INTEGER NOT NULL,
    eta INTEGER, -- minutes after midnight
    etd INTEGER,
    adults INTEGER NOT NULL DEFAULT 1,
    children INTEGER NOT NULL DEFAULT 0,
    babies INTEGER NOT NULL DEFAULT 0,
    traces TEXT NOT NULL DEFAULT '', -- notes of the front desk for preparing the room
    guestNotes TEXT NOT NULL DEFAULT '', -- notes about the guest
    fields TEXT NOT NULL DEFAULT '{}' -- JSON: other fields from the reservation system, with its own names
  ) STRICT;
  CREATE INDEX staysInRoom ON stays (unitID, departure);
  CREATE INDEX staysByDay ON stays (arrival, departure);

  -- Reservation systems that send data to the quorl.
  CREATE TABLE apiCustomers (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    name TEXT NOT NULL
  ) STRICT;
  CREATE INDEX customersOfQuorl ON apiCustomers (quorlID);

  -- Fields that a reservation system sends, with their meaning in this app, and the labels for their values.
  CREATE TABLE pmsFields (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    customerID INTEGER NOT NULL REFERENCES apiCustomers ON DELETE CASCADE,
    fieldID INTEGER REFERENCES pmsFields ON DELETE CASCADE, -- for values: the field
    externalObjID TEXT NOT NULL, -- name of the field or value in the reservation system
    objType TEXT NOT NULL DEFAULT '', -- "qvNote", "qvLabelField", or empty until an administrator selects it
    objID INTEGER, -- for values: the label
    syncStatus TEXT NOT NULL DEFAULT '', -- "noImport": ignored
    meta TEXT NOT NULL DEFAULT '{}' -- JSON
  ) STRICT;
  CREATE UNIQUE INDEX fieldsOfCustomer ON pmsFields (customerID, coalesce(fieldID, 0), externalObjID);

  -- Days that have been planned. Stale days are planned again before they are read.
  CREATE TABLE workDays (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    flavour TEXT NOT NULL,
    day INTEGER NOT NULL,
    isStale INTEGER NOT NULL DEFAULT 0,
    hasBegun INTEGER NOT NULL DEFAULT 0, -- whether overnight changes have been applied, since days can also be planned in advance
    PRIMARY KEY (quorlID, flavour, day)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE works (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    flavour TEXT NOT NULL,
    day INTEGER NOT NULL, -- days since 1970
    unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
    routineID INTEGER NOT NULL REFERENCES routines ON DELETE CASCADE,
    roomTypeID INTEGER NOT NULL REFERENCES roomTypes ON DELETE CASCADE,
    previousID INTEGER REFERENCES works ON DELETE SET NULL,
    userID INTEGER REFERENCES users ON DELETE SET NULL,
    isHandedOver INTEGER NOT NULL DEFAULT 0, -- whether a user assigned it by hand
    status TEXT NOT NULL,
    since INTEGER, -- time of the last status change
    conditions TEXT NOT NULL, -- comma-separated
    flags TEXT NOT NULL DEFAULT '',
    priority INTEGER,
    credits REAL NOT NULL DEFAULT 0,
    eta INTEGER,
    etd INTEGER
  ) STRICT;
  CREATE UNIQUE INDEX worksOfDay ON works (quorlID, flavour, day, routineID, unitID, roomTypeID);
  CREATE INDEX worksOfPerson ON works (userID, day);
  CREATE INDEX worksInRoom ON works (unitID, day);
  CREATE INDEX worksAfter ON works (previousID);
  CREATE INDEX openWorks ON works (flavour, status) WHERE flavour = 'ppm';

  CREATE TABLE workEntries (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
    condition TEXT NOT NULL,
    settingID INTEGER REFERENCES workSettings ON DELETE SET NULL,
    checklistID INTEGER REFERENCES checklists ON DELETE SET NULL,
    priority INTEGER, -- without labels, like the credits
    credits REAL NOT NULL DEFAULT 0
  ) STRICT;
  CREATE UNIQUE INDEX entriesOfWork ON workEntries (workID, condition);

  CREATE TABLE labelsOfEntries (
    entryID INTEGER NOT NULL REFERENCES workEntries ON DELETE CASCADE,
    labelID INTEGER NOT NULL REFERENCES workLabels ON DELETE CASCADE,
    checklistID INTEGER REFERENCES checklists ON DELETE SET NULL,
    credits REAL,
    choice TEXT NOT NULL DEFAULT 'rules' CHECK (choice IN ('rules', 'on', 'off')), -- "on" and "off" were selected by a user, and override the rules of the label
    PRIMARY KEY (entryID, labelID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX entriesOfLabel ON labelsOfEntries (labelID);

  CREATE TABLE workChanges (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
    newStatus TEXT NOT NULL, -- status, or "abort"
    userID INTEGER REFERENCES users ON DELETE SET NULL, -- NULL for automatic changes
    result TEXT, -- markup: why the work was rejected
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX changesOfWork ON workChanges (workID);

  CREATE TABLE workTimes (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    type TEXT NOT NULL CHECK (type IN ('work', 'pause')),
    startTime INTEGER NOT NULL,
    endTime INTEGER
  ) STRICT;
  CREATE INDEX timesOfPerson ON workTimes (userID, startTime);

  -- Tags at doors and machines. A tag that isn't set up yet belongs to no quorl.
  CREATE TABLE smartTags (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER REFERENCES quorls ON DELETE CASCADE,
    typeName TEXT NOT NULL, -- "brisq" for the hotel's own tags, "nfc" for others, which are identified by their serial number
    code TEXT NOT NULL,
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE UNIQUE INDEX tagsByCode ON smartTags (code, typeName);
  CREATE INDEX tagsOfQuorl ON smartTags (quorlID);

  CREATE TABLE tagObjects (
    tagID INTEGER NOT NULL REFERENCES smartTags ON DELETE CASCADE,
    objType TEXT NOT NULL CHECK (objType IN ('roomLocation', 'article', 'asset')),
    objID INTEGER NOT NULL,
    PRIMARY KEY (tagID, objType, objID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX tagsOfObject ON tagObjects (objType, objID);
`

/** Migration: adds the history that analytics need. Works, rooms and stays only store their current state. */
export const addAnalyticsHistory = `
  -- History of assignments, including previous ones.
  CREATE TABLE workAssignments (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE SET NULL, -- NULL: the assignment was removed
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX assignmentsOfWork ON workAssignments (workID);

  -- If a guest leaves early, a work that was done for a stay becomes one for a departure.
  ALTER TABLE workChanges ADD COLUMN conditions TEXT; -- conditions of the work at that time

  -- Results of each inspection. The answers themselves are overwritten by the next inspection of the room.
  CREATE TABLE inspectionResults (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
    done INTEGER NOT NULL,
    problem INTEGER NOT NULL,
    skipped INTEGER NOT NULL,
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX resultsOfInspection ON inspectionResults (workID);

  -- When guests arrived and left, when "do not disturb" began and ended, and when the room was cleaned and inspected.
  CREATE TABLE roomEvents (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
    event TEXT NOT NULL CHECK (event IN ('came', 'left', 'dnd', 'dndOver', 'clean', 'inspected')),
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX eventsInRoom ON roomEvents (unitID, createTime);

  -- Daily totals of hotels with housekeeping.
  CREATE TABLE quorlDays (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    day INTEGER NOT NULL, -- days since 1970
    rooms INTEGER, -- NULL until the day is over
    checkins INTEGER, -- NULL if the day has to be counted, or counted again
    stayovers INTEGER,
    checkouts INTEGER,
    cleanRooms INTEGER, -- rooms that became clean on this day, including inspected ones
    inspectedRooms INTEGER,
    checkoutsToClean INTEGER, -- planned when the first cleaning began, as are the next five
    stayoversToClean INTEGER,
    previousToClean INTEGER, -- rooms whose guest left on an earlier day
    checkoutsToInspect INTEGER,
    stayoversToInspect INTEGER,
    previousToInspect INTEGER,
    PRIMARY KEY (quorlID, day)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX uncountedDays ON quorlDays (quorlID, day) WHERE checkins IS NULL;
`

/**
 * Migration for hotels that already used housekeeping: adds the current day and the current assignments to their
 * analytics.
 */
export const fillAnalyticsHistory = `
  INSERT OR IGNORE INTO quorlDays (quorlID, day)
    SELECT quorlID, max(day) FROM workDays WHERE flavour = 'housekeeping' AND hasBegun = 1 GROUP BY quorlID;
  INSERT INTO workAssignments (workID, userID, createTime)
    SELECT ID, userID, (day - 1) * 86400 FROM works -- before the day begins in any time zone
    WHERE userID IS NOT NULL AND NOT EXISTS (SELECT 1 FROM workAssignments WHERE workID = works.ID);
`

/** Migration: adds groups whose members do a routine's work, in addition to users who are named individually. */
export const addRoutineGroups = `
  CREATE TABLE routineGroups (
    routineID INTEGER NOT NULL REFERENCES routines ON DELETE CASCADE,
    groupID INTEGER NOT NULL REFERENCES groups ON DELETE CASCADE,
    capacity INTEGER NOT NULL, -- credits per day, for each member
    PRIMARY KEY (routineID, groupID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX routinesOfGroup ON routineGroups (groupID);

  CREATE VIEW routineHelpers AS
    SELECT routineID, userID, capacity, sections FROM routineStaff
    UNION ALL
    SELECT routineID, userID, max(capacity), '[]' FROM routineGroups JOIN groupMembers USING (groupID)
    GROUP BY routineID, userID;

  -- New and removed members change the distribution of works.
  CREATE TRIGGER helperCame AFTER INSERT ON groupMembers
    WHEN EXISTS (SELECT 1 FROM routineGroups WHERE groupID = NEW.groupID)
  BEGIN
    UPDATE workDays SET isStale = 1 WHERE quorlID = (SELECT quorlID FROM groups WHERE ID = NEW.groupID);
  END;
  CREATE TRIGGER helperWent AFTER DELETE ON groupMembers
    WHEN EXISTS (SELECT 1 FROM routineGroups WHERE groupID = OLD.groupID)
  BEGIN
    UPDATE workDays SET isStale = 1 WHERE quorlID = (SELECT quorlID FROM groups WHERE ID = OLD.groupID);
  END;
`

/** Migration: when users leave a group or the hotel, others get their works, even those that were assigned by hand. */
export const unassignWorksOfFormerStaff = `
  DROP VIEW routineHelpers;
  CREATE VIEW routineHelpers AS
    SELECT routineID, userID, capacity, sections FROM (
      SELECT routineID, userID, capacity, sections FROM routineStaff
      UNION ALL
      SELECT routineID, userID, max(capacity), '[]' FROM routineGroups JOIN groupMembers USING (groupID)
      GROUP BY routineID, userID
    ) JOIN routines ON routines.ID = routineID JOIN memberships USING (quorlID, userID)
    WHERE isActivated != '0';

  DROP TRIGGER helperWent;
  CREATE TRIGGER helperWent AFTER DELETE ON groupMembers
    WHEN EXISTS (SELECT 1 FROM routineGroups WHERE groupID = OLD.groupID)
  BEGIN
    UPDATE works SET isHandedOver = 0 WHERE userID = OLD.userID AND day >= unixepoch() / 86400 - 1
      AND routineID IN (SELECT routineID FROM routineGroups WHERE groupID = OLD.groupID);
    UPDATE workDays SET isStale = 1 WHERE quorlID = (SELECT quorlID FROM groups WHERE ID = OLD.groupID);
  END;
  CREATE TRIGGER helperActivated AFTER UPDATE OF isActivated ON memberships WHEN OLD.isActivated != NEW.isActivated
  BEGIN
    UPDATE works SET isHandedOver = 0 WHERE userID = OLD.userID AND day >= unixepoch() / 86400 - 1
      AND quorlID = OLD.quorlID AND NEW.isActivated = '0';
    UPDATE workDays SET isStale = 1 WHERE quorlID = OLD.quorlID;
  END;
`

/** Migration: helps to find work times that users forgot to end, and to guess when they really ended. */
export const addForgottenTimes = `
  ALTER TABLE workTimes ADD COLUMN isForgotten INTEGER NOT NULL DEFAULT 0; -- whether it ended automatically
  CREATE INDEX runningTimes ON workTimes (userID) WHERE endTime IS NULL;
  CREATE INDEX changesOfPerson ON workChanges (userID, createTime);
  CREATE INDEX answersOfPerson ON questResponses (activeUserID, createTime);
`

/** Migration: edits of labels are now counted in the same table as those of entries. */
export const dropLabelVersion = 'ALTER TABLE workLabels DROP COLUMN version'

/** Migration: stores the successors of replaced machines, so that opening the old machine shows the new one. */
export const addAssetHeirs = `
  CREATE TABLE assetHeirs (
    assetID INTEGER PRIMARY KEY, -- may have been deleted since
    heirID INTEGER NOT NULL REFERENCES assets ON DELETE CASCADE
  ) STRICT;
  CREATE INDEX heirsOfAssets ON assetHeirs (heirID);
  INSERT OR IGNORE INTO assetHeirs (assetID, heirID)
    SELECT replacedAssetID, ID FROM assets WHERE replacedAssetID IS NOT NULL ORDER BY ID;
`

/**
 * Migration: stores the originally planned day. Unfinished maintenance moves to the next day, but hotels have to prove
 * when it was due.
 */
export const addPlannedDay = `
  ALTER TABLE works ADD COLUMN planned INTEGER; -- originally planned day, if the work was moved to a later one
`

/** Finds the few arrivals and departures among the thousands of events that a room has after some years. */
export const indexGuestEvents =
  "CREATE INDEX guestsInRoom ON roomEvents (unitID, createTime) WHERE event IN ('came', 'left')"

/** Migration: adds lists of guests, for hotels without a reservation system. */
export const stayListsTable = `
  CREATE TABLE stayLists (
    quorlID INTEGER PRIMARY KEY REFERENCES quorls ON DELETE CASCADE,
    path TEXT, -- NULL if the hotel's file no longer names a list
    taken TEXT, -- size and modification time of the last file that was read
    readTime INTEGER,
    day INTEGER, -- last day for which a list contained the guests in the hotel
    failure TEXT, -- why a newer list couldn't be used
    problems TEXT NOT NULL DEFAULT '[]' -- JSON: rows that couldn't be read
  ) STRICT;
  CREATE INDEX openStays ON stays (unitID) WHERE state != 'left';
`

/**
 * Migration: without a guest list, each room counts as used overnight. The previous status is stored, so that a list
 * that arrives later can correct this.
 */
export const addBeforeNight = `
  ALTER TABLE workUnits ADD COLUMN beforeNight TEXT; -- housekeepingStatus before a night without a guest list
`

/** Fix: ends the maintenance of machines that had already been replaced or disposed of. */
export const endMaintenanceOfDisposed = `
  UPDATE workUnits SET isActive = 0 WHERE type = 'asset'
    AND objID IN (SELECT assets.ID FROM assets, json_each(status) WHERE value IN ('replaced', 'disposed'));
  DELETE FROM works WHERE unitID IN (SELECT ID FROM workUnits WHERE type = 'asset' AND isActive = 0)
    AND status IN ('open', 'waiting', 'delay')
    AND NOT EXISTS (SELECT 1 FROM questResponses WHERE kind = 'workGroup' AND entryID = works.ID)
    AND NOT EXISTS (SELECT 1 FROM commentThreads WHERE kind = 'workGroup' AND entryID = works.ID);
`

/** Adds the time when a room became dirty again: a "done" that was queued offline before must not mark it as clean. */
export const addDirtyAgain = 'ALTER TABLE workUnits ADD COLUMN dirtyAgain INTEGER'

/** Migration: stores which works a notification is about if there are several, to keep it until all of them are done. */
export const notifiedWorksTable = `
  CREATE TABLE notifiedWorks (
    workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
    notificationID INTEGER NOT NULL REFERENCES notifications ON DELETE CASCADE,
    PRIMARY KEY (workID, notificationID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX worksOfNotification ON notifiedWorks (notificationID);
  -- Until now, only the text named the works, such as "101, 102".
  INSERT INTO notifiedWorks (workID, notificationID)
    SELECT works.ID, notifications.ID
    FROM notifications JOIN works AS first ON first.ID = entryID JOIN works USING (quorlID, flavour, day, routineID)
      JOIN workUnits ON workUnits.ID = works.unitID
    WHERE kind = 'workGroup' AND isOpen = 1 AND action IN ('assign', 'takeOff', 'cancel', 'reopen')
      AND instr(', ' || text || ', ', ', ' || name || ', ');
`
