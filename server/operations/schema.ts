/** Rooms and machines, their daily works, and the rules for these. */
export const worksSchema = `
  -- What a quorl decided for cleaning its rooms ("housekeeping") or for maintenance ("ppm").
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
    stepGroup TEXT NOT NULL, -- what is planned and shown together
    followUpID INTEGER REFERENCES routines ON DELETE SET NULL, -- whose work comes after this one's
    leastTime INTEGER NOT NULL DEFAULT 0 -- seconds that a work takes at least
  ) STRICT;
  CREATE INDEX routinesOfQuorl ON routines (quorlID, flavour);

  -- Who does a routine's work.
  CREATE TABLE routineStaff (
    routineID INTEGER NOT NULL REFERENCES routines ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    capacity INTEGER NOT NULL, -- credits a day
    sections TEXT NOT NULL DEFAULT '[]', -- JSON: the ids of those she works in, all when empty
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
    locationID INTEGER, -- a node of the tree of places
    meta TEXT NOT NULL DEFAULT '{}', -- JSON: more about its place
    status TEXT NOT NULL DEFAULT '[]', -- JSON: words
    assetTypeID INTEGER, -- a node of the tree of asset types
    customFieldPoolID INTEGER,
    measurementType TEXT NOT NULL DEFAULT 'meterReading',
    counterType TEXT, -- none without a counter
    counterUnit TEXT,
    counterValue REAL, -- what it showed at first
    counterFactor REAL NOT NULL DEFAULT 1,
    decimalCount INTEGER NOT NULL DEFAULT 0,
    replacedAssetID INTEGER REFERENCES assets ON DELETE SET NULL,
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    lastChange INTEGER NOT NULL,
    words TEXT NOT NULL, -- folded, for whoever looks for it
    sortName TEXT NOT NULL -- with its numbers written so that 2 comes before 10
  ) STRICT;
  CREATE INDEX assetsOfQuorl ON assets (quorlID, lastChange);
  CREATE INDEX assetsOfType ON assets (assetTypeID);
  CREATE INDEX assetsByPool ON assets (customFieldPoolID);

  -- The tree of asset types begins with the quorl.
  INSERT INTO treeNodes (tree, quorlID, parentID, name, fields, createTime)
    SELECT 'assetTypes', ID, NULL, name, '{}', createTime FROM quorls;

  -- What its counter showed.
  CREATE TABLE assetMeasurements (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    assetID INTEGER NOT NULL REFERENCES assets ON DELETE CASCADE,
    value REAL NOT NULL,
    measurementTime INTEGER NOT NULL,
    createrID INTEGER NOT NULL REFERENCES users,
    editorID INTEGER REFERENCES users, -- who corrected it last
    editTime INTEGER,
    responseID INTEGER -- the answer in a checklist that it came with
  ) STRICT;
  CREATE INDEX measurementsOfAsset ON assetMeasurements (assetID, measurementTime);
  CREATE UNIQUE INDEX measurementsByResponse ON assetMeasurements (responseID) WHERE responseID IS NOT NULL;

  -- Where work is done: a room, a common area or an asset.
  CREATE TABLE workUnits (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    type TEXT NOT NULL CHECK (type IN ('location', 'asset')),
    objID INTEGER NOT NULL, -- the place or asset
    name TEXT NOT NULL,
    roomType TEXT NOT NULL DEFAULT 'room' CHECK (roomType IN ('room', 'commonArea')),
    sectionID INTEGER REFERENCES workSections ON DELETE SET NULL,
    isActive INTEGER NOT NULL DEFAULT 1,
    housekeepingStatus TEXT NOT NULL DEFAULT 'qv_state_unknown',
    frontOfficeStatus TEXT NOT NULL DEFAULT 'fo_state_unknown',
    isDnd INTEGER NOT NULL DEFAULT 0,
    isShared INTEGER NOT NULL DEFAULT 0,
    lastUse INTEGER -- the day on which a guest was here last
  ) STRICT;
  CREATE UNIQUE INDEX unitsOfQuorl ON workUnits (quorlID, type, objID);
  CREATE INDEX unitsOfSection ON workUnits (sectionID);

  -- A room type, or something that is maintained after a calendar.
  CREATE TABLE roomTypes (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    flavour TEXT NOT NULL,
    name TEXT NOT NULL,
    taskFor TEXT NOT NULL CHECK (taskFor IN ('guestRooms', 'commonAreas', 'assets')),
    assetTypeID INTEGER,
    options TEXT NOT NULL DEFAULT '{}', -- JSON
    recipients TEXT NOT NULL DEFAULT '[]', -- JSON: "u_" or "g_" and an id
    timing TEXT -- JSON: when it comes round; every day without it
  ) STRICT;
  CREATE INDEX roomTypesOfQuorl ON roomTypes (quorlID, flavour);

  CREATE TABLE roomTypeUnits (
    roomTypeID INTEGER NOT NULL REFERENCES roomTypes ON DELETE CASCADE,
    unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
    PRIMARY KEY (roomTypeID, unitID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX roomTypesOfUnit ON roomTypeUnits (unitID);

  -- What a routine does for a room type, and in which case.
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
    role TEXT, -- with rules of its own
    activationStatus TEXT NOT NULL CHECK (activationStatus IN ('new', 'activated', 'deactivated')),
    createrType TEXT, -- "apiCustomer" when it stands for a value of the reservation system
    createrID INTEGER,
    priority INTEGER,
    defaultCredits REAL NOT NULL DEFAULT 0,
    checklistID INTEGER REFERENCES checklists ON DELETE SET NULL,
    activeRoutines TEXT NOT NULL DEFAULT '{}', -- JSON: by routine and condition
    roomTypes TEXT, -- JSON: ids; none for all
    options TEXT NOT NULL DEFAULT '{}', -- JSON
    version INTEGER NOT NULL DEFAULT 1 -- grows with every change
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
    traces TEXT NOT NULL DEFAULT '', -- what the front desk left for whoever prepares the room
    guestNotes TEXT NOT NULL DEFAULT '', -- what the guest is like
    fields TEXT NOT NULL DEFAULT '{}' -- JSON: what else the reservation system sent, by its own words
  ) STRICT;
  CREATE INDEX staysInRoom ON stays (unitID, departure);
  CREATE INDEX staysByDay ON stays (arrival, departure);

  -- The systems from which reservations come.
  CREATE TABLE apiCustomers (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    name TEXT NOT NULL
  ) STRICT;
  CREATE INDEX customersOfQuorl ON apiCustomers (quorlID);

  -- What the fields that such a system sends mean here, and what their values do.
  CREATE TABLE pmsFields (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    customerID INTEGER NOT NULL REFERENCES apiCustomers ON DELETE CASCADE,
    fieldID INTEGER REFERENCES pmsFields ON DELETE CASCADE, -- the field that this is a value of
    externalObjID TEXT NOT NULL, -- the field or value as the system names it
    objType TEXT NOT NULL DEFAULT '', -- "qvNote", "qvLabelField", or not said yet
    objID INTEGER, -- the label that a value stands for
    syncStatus TEXT NOT NULL DEFAULT '', -- "noImport" when it is passed over
    meta TEXT NOT NULL DEFAULT '{}' -- JSON
  ) STRICT;
  CREATE UNIQUE INDEX fieldsOfCustomer ON pmsFields (customerID, coalesce(fieldID, 0), externalObjID);

  -- The days whose works have been made. Stale ones are gone through again before they are read.
  CREATE TABLE workDays (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    flavour TEXT NOT NULL,
    day INTEGER NOT NULL,
    isStale INTEGER NOT NULL DEFAULT 0,
    hasBegun INTEGER NOT NULL DEFAULT 0, -- what the night brings is in it: many a day is looked at before it comes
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
    isHandedOver INTEGER NOT NULL DEFAULT 0, -- somebody chose who has it
    status TEXT NOT NULL,
    since INTEGER, -- when it came into this state
    conditions TEXT NOT NULL, -- with commas between them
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
    priority INTEGER, -- without its labels, as are the credits
    credits REAL NOT NULL DEFAULT 0
  ) STRICT;
  CREATE UNIQUE INDEX entriesOfWork ON workEntries (workID, condition);

  CREATE TABLE labelsOfEntries (
    entryID INTEGER NOT NULL REFERENCES workEntries ON DELETE CASCADE,
    labelID INTEGER NOT NULL REFERENCES workLabels ON DELETE CASCADE,
    checklistID INTEGER REFERENCES checklists ON DELETE SET NULL,
    credits REAL,
    choice TEXT NOT NULL DEFAULT 'rules' CHECK (choice IN ('rules', 'on', 'off')), -- somebody's holds over its rules
    PRIMARY KEY (entryID, labelID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX entriesOfLabel ON labelsOfEntries (labelID);

  CREATE TABLE workChanges (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
    newStatus TEXT NOT NULL, -- or "abort"
    userID INTEGER REFERENCES users ON DELETE SET NULL, -- none where it came by itself
    result TEXT, -- markup: why it was sent back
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

  -- Tags that hang at doors and machines. One that nobody has set up yet belongs to no quorl.
  CREATE TABLE smartTags (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER REFERENCES quorls ON DELETE CASCADE,
    typeName TEXT NOT NULL, -- "brisq" for the hotel's own, "nfc" for others by the number they were made with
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

/** History for analytics, which works, rooms and stays don't keep. */
export const keptForFigures = `
  -- Who was given a work and from when on, also where somebody else has it now.
  CREATE TABLE workAssignments (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE SET NULL, -- none where it was taken away
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX assignmentsOfWork ON workAssignments (workID);

  -- A guest who leaves early makes a departure of a stay that has been cleaned as one.
  ALTER TABLE workChanges ADD COLUMN conditions TEXT; -- those that the work had then

  -- What an inspector answered each time that she was through: her next look at the room writes over it.
  CREATE TABLE inspectionResults (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
    done INTEGER NOT NULL,
    problem INTEGER NOT NULL,
    skipped INTEGER NOT NULL,
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX resultsOfInspection ON inspectionResults (workID);

  -- When guests came and left, wanted to be left alone and no longer, and when their room was clean and inspected.
  CREATE TABLE roomEvents (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
    event TEXT NOT NULL CHECK (event IN ('came', 'left', 'dnd', 'dndOver', 'clean', 'inspected')),
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX eventsInRoom ON roomEvents (unitID, createTime);

  -- What a day came to in a hotel that looks after rooms.
  CREATE TABLE quorlDays (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    day INTEGER NOT NULL, -- days since 1970
    rooms INTEGER, -- none until the day is over
    checkins INTEGER, -- none as long as the day is to be counted, or counted again
    stayovers INTEGER,
    checkouts INTEGER,
    cleanRooms INTEGER, -- that became clean on this day, the inspected ones among them
    inspectedRooms INTEGER,
    checkoutsToClean INTEGER, -- planned when the first cleaning began, as are the next five
    stayoversToClean INTEGER,
    previousToClean INTEGER, -- whose guest left on an earlier day
    checkoutsToInspect INTEGER,
    stayoversToInspect INTEGER,
    previousToInspect INTEGER,
    PRIMARY KEY (quorlID, day)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX uncountedDays ON quorlDays (quorlID, day) WHERE checkins IS NULL;
`

/** For hotels that already used housekeeping: includes the current day, and the current assignments. */
export const daysUnderWay = `
  INSERT OR IGNORE INTO quorlDays (quorlID, day)
    SELECT quorlID, max(day) FROM workDays WHERE flavour = 'housekeeping' AND hasBegun = 1 GROUP BY quorlID;
  INSERT INTO workAssignments (workID, userID, createTime)
    SELECT ID, userID, (day - 1) * 86400 FROM works -- before the day begins, wherever that is
    WHERE userID IS NOT NULL AND NOT EXISTS (SELECT 1 FROM workAssignments WHERE workID = works.ID);
`

/** Groups whose members do a routine's work, in addition to users who are named individually. */
export const staffByGroup = `
  CREATE TABLE routineGroups (
    routineID INTEGER NOT NULL REFERENCES routines ON DELETE CASCADE,
    groupID INTEGER NOT NULL REFERENCES groups ON DELETE CASCADE,
    capacity INTEGER NOT NULL, -- credits a day, for each of them
    PRIMARY KEY (routineID, groupID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX routinesOfGroup ON routineGroups (groupID);

  CREATE VIEW routineHelpers AS
    SELECT routineID, userID, capacity, sections FROM routineStaff
    UNION ALL
    SELECT routineID, userID, max(capacity), '[]' FROM routineGroups JOIN groupMembers USING (groupID)
    GROUP BY routineID, userID;

  -- Who comes or goes changes what the others have to do.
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

/** When users leave a group or the hotel, others get their works, even those that were assigned by hand. */
export const worksOfThoseWhoLeft = `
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

/** For finding work times that users forgot to end, and for guessing when they really ended. */
export const forgottenTimes = `
  ALTER TABLE workTimes ADD COLUMN isForgotten INTEGER NOT NULL DEFAULT 0; -- it ended by itself
  CREATE INDEX runningTimes ON workTimes (userID) WHERE endTime IS NULL;
  CREATE INDEX changesOfPerson ON workChanges (userID, createTime);
  CREATE INDEX answersOfPerson ON questResponses (activeUserID, createTime);
`

/** Edits of labels are counted in the same table as those of entries. */
export const labelsWithoutVersion = 'ALTER TABLE workLabels DROP COLUMN version'

/** Opening a machine that was replaced leads to its successor. */
export const assetHeirsTable = `
  CREATE TABLE assetHeirs (
    assetID INTEGER PRIMARY KEY, -- it may have been deleted since
    heirID INTEGER NOT NULL REFERENCES assets ON DELETE CASCADE
  ) STRICT;
  CREATE INDEX heirsOfAssets ON assetHeirs (heirID);
  INSERT OR IGNORE INTO assetHeirs (assetID, heirID)
    SELECT replacedAssetID, ID FROM assets WHERE replacedAssetID IS NOT NULL ORDER BY ID;
`

/** Unfinished maintenance moves to the next day, but hotels have to prove when it was due. */
export const plannedRounds = `
  ALTER TABLE works ADD COLUMN planned INTEGER; -- the day for which its calendar had it, where it has moved on
`

/** After years, a room has thousands of events, and few of them are arrivals and departures. */
export const guestsInRoom =
  "CREATE INDEX guestsInRoom ON roomEvents (unitID, createTime) WHERE event IN ('came', 'left')"

/** Lists of guests, for hotels without a reservation system. */
export const stayListsTable = `
  CREATE TABLE stayLists (
    quorlID INTEGER PRIMARY KEY REFERENCES quorls ON DELETE CASCADE,
    path TEXT, -- none where the hotel's file no longer names one
    taken TEXT, -- the size of the one that was read last, and when it was changed
    readTime INTEGER,
    day INTEGER, -- on which a list told who is in the hotel
    failure TEXT, -- why a newer one doesn't
    problems TEXT NOT NULL DEFAULT '[]' -- JSON: the rows that can't be read
  ) STRICT;
  CREATE INDEX openStays ON stays (unitID) WHERE state != 'left';
`

/** Without a guest list, each room counts as used overnight. A list that comes later corrects this. */
export const roomsBeforeNights = `
  ALTER TABLE workUnits ADD COLUMN beforeNight TEXT; -- its state before a night of which nobody knows who slept there
`

/** Fix: ends the maintenance of machines that had already been replaced or disposed of. */
export const roundsOfDisposed = `
  UPDATE workUnits SET isActive = 0 WHERE type = 'asset'
    AND objID IN (SELECT assets.ID FROM assets, json_each(status) WHERE value IN ('replaced', 'disposed'));
  DELETE FROM works WHERE unitID IN (SELECT ID FROM workUnits WHERE type = 'asset' AND isActive = 0)
    AND status IN ('open', 'waiting', 'delay')
    AND NOT EXISTS (SELECT 1 FROM questResponses WHERE kind = 'workGroup' AND entryID = works.ID)
    AND NOT EXISTS (SELECT 1 FROM commentThreads WHERE kind = 'workGroup' AND entryID = works.ID);
`

/** When a room became dirty again: a step that was queued offline may arrive after that. */
export const roomsDirtyAgain = 'ALTER TABLE workUnits ADD COLUMN dirtyAgain INTEGER'
