CREATE TABLE absences (
  userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
  startTime INTEGER NOT NULL,
  endTime INTEGER NOT NULL
) STRICT;

CREATE TABLE activities (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  action TEXT NOT NULL,
  userID INTEGER NOT NULL REFERENCES users, -- user who did it
  text TEXT NOT NULL DEFAULT '',
  timestamp INTEGER NOT NULL
  , commentID INTEGER
) STRICT;

CREATE INDEX activitiesByPerson ON activities (userID, timestamp);

CREATE INDEX activitiesOfEntry ON activities (kind, entryID, dayID);

CREATE INDEX activitiesOfQuorl ON activities (quorlID, ID);

CREATE INDEX activitiesOfUser ON activities (userID, ID);

CREATE TABLE analyticsAreaPeople (
  areaID INTEGER NOT NULL REFERENCES analyticsAreas ON DELETE CASCADE,
  userID INTEGER REFERENCES users ON DELETE CASCADE,
  groupID INTEGER REFERENCES groups ON DELETE CASCADE,
  tools TEXT NOT NULL -- JSON
) STRICT;

CREATE INDEX areasOfGroup ON analyticsAreaPeople (groupID) WHERE groupID IS NOT NULL;

CREATE INDEX areasOfPerson ON analyticsAreaPeople (userID) WHERE userID IS NOT NULL;

CREATE UNIQUE INDEX peopleOfArea ON analyticsAreaPeople (areaID, userID, groupID);

CREATE TABLE analyticsAreaQuorls (
  areaID INTEGER NOT NULL REFERENCES analyticsAreas ON DELETE CASCADE,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  PRIMARY KEY (areaID, quorlID)
) STRICT, WITHOUT ROWID;

CREATE TABLE analyticsAreas (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  name TEXT NOT NULL,
  createrID INTEGER REFERENCES users ON DELETE SET NULL
) STRICT;

CREATE TABLE announcements (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  headline TEXT NOT NULL,
  teaser TEXT,
  imgType TEXT NOT NULL, -- predefined, upload or url; an uploaded image is one of the entry's files
  imgKey TEXT,
  imgUrl TEXT,
  expiration TEXT NOT NULL, -- "time", or "read": once all recipients have read the entry
  expirationTime INTEGER,
  isForAll INTEGER NOT NULL, -- also shown to users who may read the entry, but aren't recipients
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL,
  UNIQUE (kind, entryID, dayID)
) STRICT;

CREATE INDEX announcementsOfQuorl ON announcements (quorlID, createTime);

CREATE TABLE answeredRequests (
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  path TEXT NOT NULL,
  requestKey TEXT NOT NULL,
  answer TEXT NOT NULL,
  time INTEGER NOT NULL,
  PRIMARY KEY (userID, path, requestKey)
) STRICT, WITHOUT ROWID;

CREATE INDEX answeredRequestsByTime ON answeredRequests (time);

CREATE TABLE apiCustomers (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  name TEXT NOT NULL
) STRICT;

CREATE INDEX customersOfQuorl ON apiCustomers (quorlID);

CREATE TABLE appointmentAnswers (
  eventID INTEGER NOT NULL REFERENCES appointmentDays ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  state TEXT NOT NULL,
  since INTEGER NOT NULL,
  PRIMARY KEY (eventID, userID)
) STRICT, WITHOUT ROWID;

CREATE TABLE appointmentDays (
  eventID INTEGER PRIMARY KEY,
  taskID INTEGER NOT NULL REFERENCES appointments ON DELETE CASCADE,
  dayID INTEGER NOT NULL, -- originally planned date as YYYYMMDD; 0 for templates
  versionID INTEGER NOT NULL REFERENCES appointmentVersions,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  isTemplate INTEGER NOT NULL,
  planned INTEGER NOT NULL, -- planned date of the occurrence, as days since 1970
  startTime INTEGER NOT NULL,
  endTime INTEGER NOT NULL,
  begins INTEGER NOT NULL, -- start in the time zone of the hotel; startTime of all-day appointments is in UTC
  isLong INTEGER NOT NULL GENERATED ALWAYS AS (endTime - startTime > 604800) STORED, isKept INTEGER NOT NULL DEFAULT 0,
  UNIQUE (taskID, dayID)
) STRICT;

CREATE TRIGGER appointmentDaysAddedForSearch AFTER INSERT ON appointmentDays
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('calendar', NEW.taskID);
END;

CREATE TRIGGER appointmentDaysChanged AFTER UPDATE OF versionID ON appointmentDays
BEGIN
  DELETE FROM appointmentVersions WHERE ID = OLD.versionID
    AND NOT EXISTS (SELECT 1 FROM appointmentDays WHERE versionID = OLD.versionID)
    AND NOT EXISTS (SELECT 1 FROM appointments WHERE versionID = OLD.versionID);
END;

CREATE TRIGGER appointmentDaysChangedForSearch AFTER UPDATE OF versionID ON appointmentDays
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('calendar', NEW.taskID);
END;

CREATE TRIGGER appointmentDaysLeft AFTER DELETE ON appointmentDays
BEGIN
  DELETE FROM appointmentVersions WHERE ID = OLD.versionID
    AND NOT EXISTS (SELECT 1 FROM appointmentDays WHERE versionID = OLD.versionID)
    AND NOT EXISTS (SELECT 1 FROM appointments WHERE versionID = OLD.versionID);
END;

CREATE TRIGGER appointmentDaysRemovedForSearch AFTER DELETE ON appointmentDays
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('calendar', OLD.taskID);
END;

CREATE INDEX appointmentsByEnd ON appointmentDays (endTime) WHERE isTemplate = 0;

CREATE INDEX appointmentsByMoment ON appointmentDays (begins) WHERE isTemplate = 0;

CREATE INDEX appointmentsByTime ON appointmentDays (quorlID, isLong, startTime) WHERE isTemplate = 0;

CREATE INDEX daysOfAppointmentVersion ON appointmentDays (versionID);

CREATE TABLE appointmentEdits (
  taskID INTEGER NOT NULL REFERENCES appointments ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL
) STRICT;

CREATE INDEX editsOfAppointment ON appointmentEdits (taskID);

CREATE TABLE appointmentPeople (
  versionID INTEGER NOT NULL REFERENCES appointmentVersions ON DELETE CASCADE,
  userID INTEGER REFERENCES users ON DELETE CASCADE,
  groupID INTEGER REFERENCES groups ON DELETE CASCADE,
  isObserver INTEGER NOT NULL,
  CHECK (userID IS NULL OR groupID IS NULL)
) STRICT;

CREATE INDEX peopleOfAppointment ON appointmentPeople (versionID);

CREATE TABLE appointmentReminders (
  versionID INTEGER NOT NULL REFERENCES appointmentVersions ON DELETE CASCADE,
  role TEXT NOT NULL,
  minutes INTEGER NOT NULL,
  PRIMARY KEY (minutes, versionID, role)
) STRICT, WITHOUT ROWID;

CREATE INDEX remindersOfVersion ON appointmentReminders (versionID);

CREATE TABLE appointmentVersions (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  taskID INTEGER NOT NULL,
  calendarID INTEGER REFERENCES calendars ON DELETE SET NULL,
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL,
  title TEXT NOT NULL,
  text TEXT NOT NULL,
  locationID INTEGER,
  locExtra TEXT NOT NULL DEFAULT '',
  isPublic INTEGER NOT NULL, -- visible to all subscribers of the calendar
  isAllDay INTEGER NOT NULL,
  -- Seconds since midnight, in the time zone of the hotel. laterDays: days from the start to the end.
  startSeconds INTEGER NOT NULL,
  endSeconds INTEGER NOT NULL,
  laterDays INTEGER NOT NULL,
  options TEXT NOT NULL -- JSON: all properties that lists don't filter by
) STRICT;

CREATE TRIGGER appointmentVersionDeleted AFTER DELETE ON appointmentVersions
BEGIN
  DELETE FROM attachmentPools WHERE kind = 'calendarVersion' AND entryID = OLD.ID;
END;

CREATE TRIGGER appointmentVersionsChangedForSearch AFTER UPDATE OF title, text, locationID, locExtra, options ON appointmentVersions
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('calendar', NEW.taskID);
END;

CREATE INDEX appointmentsOfTemplate ON appointmentVersions (options ->> 'templateID')
  WHERE options ->> 'templateID' IS NOT NULL;

CREATE INDEX taggedAppointments ON appointmentVersions (ID) WHERE options ->> 'tags' != '[]';

CREATE INDEX versionsOfAppointment ON appointmentVersions (taskID);

CREATE TABLE appointments (
  ID INTEGER PRIMARY KEY,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  versionID INTEGER NOT NULL REFERENCES appointmentVersions, -- content of future occurrences
  isTemplate INTEGER NOT NULL DEFAULT 0, -- contains a template or draft
  isDraft INTEGER NOT NULL DEFAULT 0,
  repeatType TEXT NOT NULL DEFAULT 'noRepeat',
  rate INTEGER NOT NULL DEFAULT 1,
  dayOfWeek TEXT NOT NULL DEFAULT '[]', -- JSON: weekdays, Monday is 1
  firstDay INTEGER NOT NULL, -- days since 1970, in the time zone of the hotel
  lastDay INTEGER,
  dayInMonth INTEGER, -- day of the month, if the month of firstDay is too short for it
  nextDay INTEGER -- the first occurrence that isn't stored yet
  , formerRules TEXT NOT NULL DEFAULT '[]'
) STRICT;

CREATE TRIGGER appointmentsAddedForSearch AFTER INSERT ON appointments
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('calendar', NEW.ID);
END;

CREATE TRIGGER appointmentsChanged AFTER UPDATE OF versionID ON appointments
BEGIN
  DELETE FROM appointmentVersions WHERE ID = OLD.versionID
    AND NOT EXISTS (SELECT 1 FROM appointmentDays WHERE versionID = OLD.versionID)
    AND NOT EXISTS (SELECT 1 FROM appointments WHERE versionID = OLD.versionID);
END;

CREATE TRIGGER appointmentsChangedForSearch AFTER UPDATE OF isDraft ON appointments
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('calendar', NEW.ID);
END;

CREATE TRIGGER appointmentsLeft AFTER DELETE ON appointments
BEGIN
  DELETE FROM appointmentVersions WHERE ID = OLD.versionID
    AND NOT EXISTS (SELECT 1 FROM appointmentDays WHERE versionID = OLD.versionID)
    AND NOT EXISTS (SELECT 1 FROM appointments WHERE versionID = OLD.versionID);
END;

CREATE INDEX appointmentsOfVersion ON appointments (versionID);

CREATE TRIGGER appointmentsRemovedForSearch AFTER DELETE ON appointments
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('calendar', OLD.ID);
END;

CREATE INDEX appointmentsToGrow ON appointments (nextDay) WHERE nextDay IS NOT NULL;

CREATE TABLE archives (
  hash TEXT PRIMARY KEY, -- hashed request ID, which is part of the archive's URL
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  attachments TEXT NOT NULL, -- JSON: IDs
  createTime INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

CREATE TABLE articlePeople (
  articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
  action TEXT NOT NULL, -- whether these users may read or edit it, or are notified
  userID INTEGER REFERENCES users ON DELETE CASCADE,
  groupID INTEGER REFERENCES groups ON DELETE CASCADE,
  CHECK ((userID IS NULL) != (groupID IS NULL))
) STRICT;

CREATE INDEX peopleOfArticle ON articlePeople (articleID, action);

CREATE TABLE articleVersions (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
  version INTEGER NOT NULL,
  subversion INTEGER NOT NULL, -- number of the minor change within a version
  approval TEXT NOT NULL CHECK (approval IN ('approved', 'pending', 'declined')),
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL,
  deletionTime INTEGER, -- when it is deleted permanently
  ticket TEXT, -- for imported pages: hashed upload session and file ID, so that a retry imports nothing twice
  feedback TEXT, -- JSON: who declined it, when and why
  comments TEXT,
  tags TEXT NOT NULL, -- comma-separated
  title TEXT NOT NULL,
  text TEXT NOT NULL
) STRICT;

CREATE TRIGGER versionDeleted AFTER DELETE ON articleVersions
BEGIN
  DELETE FROM attachmentPools WHERE kind = 'article' AND entryID = OLD.articleID AND part = 'version/' || OLD.ID;
END;

CREATE INDEX versionsOfArticle ON articleVersions (articleID, version, subversion);

CREATE INDEX versionsToDelete ON articleVersions (deletionTime) WHERE deletionTime IS NOT NULL;

CREATE TABLE articles (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  categoryID INTEGER NOT NULL REFERENCES treeNodes,
  title TEXT NOT NULL, -- title of the current version
  words TEXT NOT NULL, -- normalised title, for sorting
  isPublished INTEGER NOT NULL, -- whether a version has been approved
  isTemplate INTEGER NOT NULL DEFAULT 0, -- contains a template or draft
  currentID INTEGER, -- current version; before the first approval, the pending one
  pendingID INTEGER, -- version that is pending, or was declined
  lang TEXT NOT NULL,
  langGroup INTEGER NOT NULL DEFAULT 0, -- the same number for all translations of an article
  readBase INTEGER NOT NULL, -- who may read it: 5 as in the category, 3 also users and groups in articlePeople, 2 only these
  editBase INTEGER NOT NULL,
  notify TEXT NOT NULL, -- JSON: who is notified of a new version
  reviewInterval INTEGER, -- in days
  reviewTime INTEGER,
  isReviewTold INTEGER NOT NULL DEFAULT 0,
  versionDeletionDays INTEGER,
  templateID INTEGER,
  trashUserID INTEGER REFERENCES users ON DELETE SET NULL, -- user who requested the deletion, which has to be approved
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL,
  lastChange INTEGER NOT NULL
) STRICT;

CREATE TRIGGER articlesAddedForSearch AFTER INSERT ON articles
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('article', NEW.ID);
END;

CREATE INDEX articlesByChange ON articles (categoryID, isTemplate, lastChange, ID);

CREATE INDEX articlesByTitle ON articles (categoryID, isTemplate, words, ID);

CREATE TRIGGER articlesChangedForSearch AFTER UPDATE OF currentID, isPublished, quorlID ON articles
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('article', NEW.ID);
END;

CREATE INDEX articlesOfLangGroup ON articles (langGroup) WHERE langGroup > 0;

CREATE INDEX articlesOfQuorl ON articles (quorlID);

CREATE TRIGGER articlesRemovedForSearch AFTER DELETE ON articles
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('article', OLD.ID);
END;

CREATE INDEX articlesThatWait ON articles (pendingID) WHERE pendingID IS NOT NULL;

CREATE INDEX articlesToReview ON articles (reviewTime) WHERE isReviewTold = 0;

CREATE INDEX unwantedArticles ON articles (trashUserID) WHERE trashUserID IS NOT NULL;

CREATE TABLE assetHeirs (
  assetID INTEGER PRIMARY KEY, -- may have been deleted since
  heirID INTEGER NOT NULL REFERENCES assets ON DELETE CASCADE
) STRICT;

CREATE INDEX heirsOfAssets ON assetHeirs (heirID);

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

CREATE UNIQUE INDEX measurementsByResponse ON assetMeasurements (responseID) WHERE responseID IS NOT NULL;

CREATE INDEX measurementsOfAsset ON assetMeasurements (assetID, measurementTime);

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

CREATE INDEX assetsByPool ON assets (customFieldPoolID);

CREATE INDEX assetsOfQuorl ON assets (quorlID, lastChange);

CREATE INDEX assetsOfType ON assets (assetTypeID);

CREATE TABLE attachmentPools (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  kind TEXT NOT NULL, -- users who may read this entry may open the files
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  part TEXT NOT NULL, -- '': files of the entry itself; 'comment/ID': files of a comment
  sort TEXT NOT NULL DEFAULT 'ID',
  UNIQUE (kind, entryID, dayID, part)
) STRICT;

CREATE TABLE attachments (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  poolID INTEGER REFERENCES attachmentPools ON DELETE CASCADE,
  ticket TEXT REFERENCES uploadSessions ON DELETE SET NULL, -- the session in which it was uploaded
  role TEXT NOT NULL,
  mimeType TEXT NOT NULL,
  title TEXT NOT NULL,
  file TEXT, -- name on the disk; NULL for links and linked entries
  hash TEXT NOT NULL DEFAULT '', -- random part of the URL, so that nobody can guess it
  content TEXT, -- hash of the content, to recognise a file that is sent again
  link TEXT,
  item TEXT, -- JSON: the linked entry
  hidden INTEGER NOT NULL DEFAULT 0,
  meta TEXT NOT NULL DEFAULT '{}', -- JSON
  createrID INTEGER REFERENCES users ON DELETE SET NULL,
  createTime INTEGER NOT NULL
  , size INTEGER NOT NULL DEFAULT 0
) STRICT;

CREATE TRIGGER attachmentDeleted AFTER DELETE ON attachments WHEN OLD.file IS NOT NULL
BEGIN
  INSERT OR IGNORE INTO orphanFiles (file)
    SELECT OLD.file WHERE NOT EXISTS (SELECT 1 FROM attachments WHERE file = OLD.file);
END;

CREATE INDEX attachmentsOfFile ON attachments (file);

CREATE INDEX attachmentsOfPool ON attachments (poolID);

CREATE INDEX attachmentsOfSession ON attachments (ticket);

CREATE TABLE boardModules (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  boardID INTEGER NOT NULL REFERENCES boards ON DELETE CASCADE,
  settings TEXT NOT NULL -- JSON
) STRICT;

CREATE INDEX modulesOfBoard ON boardModules (boardID);

CREATE TABLE boards (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  boardType TEXT NOT NULL,
  columns TEXT NOT NULL DEFAULT '[[],[],[]]', -- JSON: IDs of the modules in each column, from top to bottom
  isArranged INTEGER NOT NULL DEFAULT 0, -- 0 until the user edits the dashboard; its modules then depend on their rights
  UNIQUE (userID, boardType)
) STRICT;

CREATE TABLE calendarMembers (
  calendarID INTEGER NOT NULL REFERENCES calendars ON DELETE CASCADE,
  userID INTEGER REFERENCES users ON DELETE CASCADE,
  groupID INTEGER REFERENCES groups ON DELETE CASCADE,
  isEditor INTEGER NOT NULL DEFAULT 0, -- may edit all its appointments
  CHECK (userID IS NULL OR groupID IS NULL)
) STRICT;

CREATE INDEX membersOfCalendar ON calendarMembers (calendarID);

CREATE TABLE calendars (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  userID INTEGER REFERENCES users ON DELETE CASCADE, -- owner of a personal calendar; NULL for those of the hotel
  name TEXT NOT NULL, -- for a personal calendar, the name of its owner
  color TEXT NOT NULL, -- CSS color
  isActive INTEGER NOT NULL DEFAULT 1,
  isOpen INTEGER NOT NULL DEFAULT 1, -- whether all subscribers may add appointments
  UNIQUE (quorlID, userID)
) STRICT;

CREATE TABLE checklists (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  createrID INTEGER REFERENCES users ON DELETE SET NULL,
  formerChecklistID INTEGER, -- the checklist that this one replaces
  keepsAnswers INTEGER NOT NULL DEFAULT 0, -- whether answers to the replaced checklist still count
  title TEXT NOT NULL DEFAULT '',
  mode TEXT NOT NULL CHECK (mode IN ('alone', 'each', 'cooperative')),
  flags TEXT NOT NULL DEFAULT '[]', -- JSON: strings
  fixedOrder INTEGER NOT NULL DEFAULT 0,
  questCount INTEGER NOT NULL DEFAULT 0 -- number of items, without subheadings
) STRICT;

CREATE TABLE commentThreads (
  ID INTEGER PRIMARY KEY,
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  type TEXT NOT NULL DEFAULT 'STANDARD',
  open INTEGER NOT NULL DEFAULT 1,
  closerID INTEGER REFERENCES users ON DELETE SET NULL,
  closeTime INTEGER,
  UNIQUE (kind, entryID, dayID, type)
) STRICT;

CREATE TRIGGER commentThreadsAddedForSearch AFTER INSERT ON commentThreads
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES (NEW.kind, NEW.entryID);
END;

CREATE TRIGGER commentThreadsChangedForSearch AFTER UPDATE OF entryID ON commentThreads
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES (NEW.kind, NEW.entryID);
END;

CREATE TRIGGER commentThreadsRemovedForSearch AFTER DELETE ON commentThreads
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES (OLD.kind, OLD.entryID);
END;

CREATE TABLE comments (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  threadID INTEGER NOT NULL REFERENCES commentThreads ON DELETE CASCADE,
  createrID INTEGER NOT NULL REFERENCES users,
  text TEXT NOT NULL,
  contentType TEXT NOT NULL,
  isReplyTo INTEGER, -- may be the ID of a deleted comment
  createTime INTEGER NOT NULL,
  updateTime INTEGER
  , writtenTime INTEGER
) STRICT;

CREATE TRIGGER commentDeleted AFTER DELETE ON comments
BEGIN
  DELETE FROM attachmentPools WHERE part = 'comment/' || OLD.ID
    AND (kind, entryID, dayID) = (SELECT kind, entryID, dayID FROM commentThreads WHERE ID = OLD.threadID);
  DELETE FROM reactions WHERE commentID = OLD.ID
    AND (kind, entryID, dayID) = (SELECT kind, entryID, dayID FROM commentThreads WHERE ID = OLD.threadID);
END;

CREATE TRIGGER commentsAddedForSearch AFTER INSERT ON comments
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) SELECT kind, entryID FROM commentThreads WHERE ID = NEW.threadID;
END;

CREATE TRIGGER commentsChangedForSearch AFTER UPDATE OF text ON comments
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) SELECT kind, entryID FROM commentThreads WHERE ID = NEW.threadID;
END;

CREATE INDEX commentsOfThread ON comments (threadID);

CREATE TRIGGER commentsRemovedForSearch AFTER DELETE ON comments
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) SELECT kind, entryID FROM commentThreads WHERE ID = OLD.threadID;
END;

CREATE TABLE customFieldPools (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE
) STRICT;

CREATE TABLE customFieldValues (
  poolID INTEGER NOT NULL REFERENCES customFieldPools ON DELETE CASCADE,
  customFieldID INTEGER NOT NULL REFERENCES customFields ON DELETE CASCADE,
  value TEXT NOT NULL, words TEXT, -- JSON: the value as in requests and responses
  PRIMARY KEY (poolID, customFieldID)
) STRICT, WITHOUT ROWID;

CREATE TRIGGER fieldWritten AFTER INSERT ON customFieldValues BEGIN
  UPDATE customFieldValues SET words = folded(CAST(coalesce(value ->> 'stringValue', value ->> 'numberValue') AS TEXT))
  WHERE poolID = NEW.poolID AND customFieldID = NEW.customFieldID;
END;

CREATE TABLE customFields (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  module TEXT NOT NULL,
  name TEXT NOT NULL,
  fieldType TEXT NOT NULL,
  isRequired TEXT NOT NULL DEFAULT 'N',
  meta TEXT NOT NULL DEFAULT '{}' -- JSON
) STRICT;

CREATE TABLE dataTypeFields (
  dataTypeID INTEGER NOT NULL REFERENCES dataTypes ON DELETE CASCADE,
  pos INTEGER NOT NULL,
  customFieldID INTEGER NOT NULL REFERENCES customFields ON DELETE CASCADE,
  PRIMARY KEY (dataTypeID, pos)
) STRICT, WITHOUT ROWID;

CREATE INDEX dataTypesOfField ON dataTypeFields (customFieldID);

CREATE TABLE dataTypes (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  module TEXT NOT NULL, -- repair or asset
  name TEXT NOT NULL
) STRICT;

CREATE TABLE deletionApprovals (
  articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
  reviewerID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  PRIMARY KEY (articleID, reviewerID)
) STRICT, WITHOUT ROWID;

CREATE TABLE devices (
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  deviceID TEXT NOT NULL,
  state TEXT NOT NULL CHECK (state IN ('requested', 'denied', 'approved')),
  userID INTEGER REFERENCES users ON DELETE SET NULL,
  requestTime INTEGER NOT NULL,
  PRIMARY KEY (quorlID, deviceID)
) STRICT, WITHOUT ROWID;

CREATE TABLE editLocks (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  time INTEGER NOT NULL, -- last time when the form was known to be open
  UNIQUE (kind, entryID, userID)
) STRICT;

CREATE TABLE entryEdits (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  requestKey TEXT NOT NULL
) STRICT;

CREATE INDEX editsOfEntry ON entryEdits (kind, entryID);

CREATE TABLE entryMeta (
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  metaTypeID INTEGER NOT NULL REFERENCES metaTypes ON DELETE CASCADE,
  value TEXT NOT NULL,
  PRIMARY KEY (kind, entryID, dayID, metaTypeID, value)
) STRICT, WITHOUT ROWID;

CREATE INDEX entriesOfMeta ON entryMeta (metaTypeID, value);

CREATE TABLE entryReaders (
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  firstReadTime INTEGER NOT NULL DEFAULT 0,
  readTime INTEGER NOT NULL DEFAULT 0, -- 0: unread
  isLiker INTEGER NOT NULL DEFAULT 0,
  isObserver INTEGER NOT NULL DEFAULT 0,
  isIgnorer INTEGER NOT NULL DEFAULT 0,
  hasArchived INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (kind, entryID, dayID, userID)
) STRICT, WITHOUT ROWID;

CREATE INDEX archivedEntries ON entryReaders (userID, kind) WHERE hasArchived = 1;

CREATE INDEX observedEntries ON entryReaders (userID, kind) WHERE isObserver = 1;

CREATE TABLE "feedback" (
  ID INTEGER PRIMARY KEY,
  kind TEXT NOT NULL, -- error or feedback
  userID INTEGER REFERENCES users ON DELETE SET NULL,
  record TEXT NOT NULL, -- JSON
  createTime INTEGER NOT NULL
  , source TEXT NOT NULL DEFAULT ''
) STRICT;

CREATE INDEX feedbackBySource ON feedback (kind, source, createTime);

CREATE TABLE fileTokens (
  hash TEXT PRIMARY KEY,
  session TEXT NOT NULL UNIQUE REFERENCES sessions ON DELETE CASCADE
) STRICT, WITHOUT ROWID;

CREATE TABLE formerEmails (
  userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
  email TEXT NOT NULL,
  expires INTEGER NOT NULL
) STRICT;

CREATE TABLE goneEntries (
  ID INTEGER PRIMARY KEY,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  itemType TEXT NOT NULL, -- type of the deleted entry
  title TEXT NOT NULL,
  time INTEGER,
  isAllDay INTEGER NOT NULL
) STRICT;

CREATE TABLE groupMembers (
  groupID INTEGER NOT NULL REFERENCES groups ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  PRIMARY KEY (groupID, userID)
) STRICT, WITHOUT ROWID;

CREATE TRIGGER colleagueCame AFTER INSERT ON groupMembers
BEGIN
  INSERT OR IGNORE INTO regroupedDays SELECT eventID FROM taskDays JOIN groups ON groups.ID = NEW.groupID
    WHERE taskDays.quorlID = groups.quorlID AND isDone = 0 AND list != 'template';
END;

CREATE TRIGGER colleagueWent AFTER DELETE ON groupMembers
BEGIN
  -- The user stops observing only the tasks that name this group as an observer.
  UPDATE entryReaders SET isObserver = 0
    WHERE userID = OLD.userID AND kind = 'task' AND isObserver = 1 AND EXISTS (
      SELECT 1 FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID, json_each(options, '$.observers.group')
      WHERE taskID = entryID AND taskDays.dayID = entryReaders.dayID AND isDone = 0 AND value = OLD.groupID);
  INSERT OR IGNORE INTO regroupedDays SELECT eventID FROM taskDays JOIN groups ON groups.ID = OLD.groupID
    WHERE taskDays.quorlID = groups.quorlID AND isDone = 0 AND list != 'template';
END;

CREATE INDEX groupsOfUser ON groupMembers (userID);

CREATE TRIGGER helperCame AFTER INSERT ON groupMembers
  WHEN EXISTS (SELECT 1 FROM routineGroups WHERE groupID = NEW.groupID)
BEGIN
  UPDATE workDays SET isStale = 1 WHERE quorlID = (SELECT quorlID FROM groups WHERE ID = NEW.groupID);
END;

CREATE TRIGGER helperWent AFTER DELETE ON groupMembers
  WHEN EXISTS (SELECT 1 FROM routineGroups WHERE groupID = OLD.groupID)
BEGIN
  UPDATE works SET isHandedOver = 0 WHERE userID = OLD.userID AND day >= unixepoch() / 86400 - 1
    AND routineID IN (SELECT routineID FROM routineGroups WHERE groupID = OLD.groupID);
  UPDATE workDays SET isStale = 1 WHERE quorlID = (SELECT quorlID FROM groups WHERE ID = OLD.groupID);
END;

CREATE TABLE groups (
  ID INTEGER PRIMARY KEY,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  name TEXT NOT NULL,
  isPublic INTEGER NOT NULL DEFAULT 1,
  meta TEXT NOT NULL DEFAULT '{}' -- JSON
  , isOpen INTEGER NOT NULL DEFAULT 0
) STRICT;

CREATE INDEX groupsOfQuorl ON groups (quorlID);

CREATE TABLE guestMessages (
  commentID INTEGER PRIMARY KEY REFERENCES comments ON DELETE CASCADE,
  sent INTEGER,
  delivered INTEGER,
  read INTEGER,
  error INTEGER -- when sending failed for good
) STRICT;

CREATE INDEX messagesToSend ON guestMessages (commentID) WHERE sent IS NULL AND error IS NULL;

CREATE TABLE handbookRights (
  categoryID INTEGER NOT NULL REFERENCES treeNodes ON DELETE CASCADE,
  action TEXT NOT NULL, -- read, edit or approve
  userID INTEGER REFERENCES users ON DELETE CASCADE,
  groupID INTEGER REFERENCES groups ON DELETE CASCADE -- a row with neither keeps the category restricted if its users and groups are deleted
) STRICT;

CREATE INDEX handbookRightsOfCategory ON handbookRights (categoryID, action, userID, groupID);

CREATE TABLE ideaSteps (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  postID INTEGER NOT NULL REFERENCES posts ON DELETE CASCADE,
  status TEXT NOT NULL,
  text TEXT NOT NULL,
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL
) STRICT;

CREATE INDEX stepsOfIdea ON ideaSteps (postID);

CREATE TABLE inspectionResults (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
  done INTEGER NOT NULL,
  problem INTEGER NOT NULL,
  skipped INTEGER NOT NULL,
  createTime INTEGER NOT NULL
) STRICT;

CREATE INDEX resultsOfInspection ON inspectionResults (workID);

CREATE TABLE knownDevices (
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  deviceID TEXT NOT NULL,
  lastUse INTEGER NOT NULL,
  PRIMARY KEY (userID, deviceID)
) STRICT, WITHOUT ROWID;

CREATE TABLE labelSums (
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  userID INTEGER NOT NULL, -- 0: the whole hotel
  day INTEGER NOT NULL,
  labelID INTEGER NOT NULL REFERENCES workLabels ON DELETE CASCADE,
  credits REAL NOT NULL,
  PRIMARY KEY (quorlID, userID, day, labelID)
) STRICT, WITHOUT ROWID;

CREATE INDEX sumsOfLabel ON labelSums (labelID);

CREATE TABLE labelsOfEntries (
  entryID INTEGER NOT NULL REFERENCES workEntries ON DELETE CASCADE,
  labelID INTEGER NOT NULL REFERENCES workLabels ON DELETE CASCADE,
  checklistID INTEGER REFERENCES checklists ON DELETE SET NULL,
  credits REAL,
  choice TEXT NOT NULL DEFAULT 'rules' CHECK (choice IN ('rules', 'on', 'off')), -- "on" and "off" were selected by a user, and override the rules of the label
  PRIMARY KEY (entryID, labelID)
) STRICT, WITHOUT ROWID;

CREATE INDEX entriesOfLabel ON labelsOfEntries (labelID);

CREATE INDEX labelsOfChecklist ON labelsOfEntries (checklistID) WHERE checklistID IS NOT NULL;

CREATE TABLE leavers (
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  PRIMARY KEY (userID, quorlID)
) STRICT, WITHOUT ROWID;

CREATE TABLE listSettings (
  ID INTEGER PRIMARY KEY,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  quorlID INTEGER REFERENCES quorls ON DELETE CASCADE,
  module TEXT NOT NULL,
  title TEXT NOT NULL,
  settings TEXT NOT NULL, -- JSON
  isDefault INTEGER NOT NULL
) STRICT;

CREATE INDEX listSettingsOfUser ON listSettings (userID);

CREATE TABLE mailedUntil (notificationID INTEGER NOT NULL) STRICT;

CREATE TABLE mailsOfPeople (
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  time INTEGER NOT NULL,
  count INTEGER NOT NULL
  , isReport INTEGER NOT NULL DEFAULT 0
) STRICT;

CREATE TABLE memberships (
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  isActivated TEXT NOT NULL DEFAULT '1',
  managedBy TEXT NOT NULL DEFAULT '', -- comma-separated user IDs
  states TEXT NOT NULL DEFAULT '', acceptTime INTEGER DEFAULT 0, homeUntil INTEGER, -- comma-separated words
  PRIMARY KEY (quorlID, userID)
) STRICT, WITHOUT ROWID;

CREATE TRIGGER colleagueChanged AFTER UPDATE OF isActivated, states ON memberships
  WHEN OLD.isActivated != NEW.isActivated OR OLD.states != NEW.states
BEGIN
  INSERT OR IGNORE INTO regroupedDays SELECT eventID FROM taskDays
    WHERE quorlID = NEW.quorlID AND isDone = 0 AND list != 'template';
END;

CREATE TRIGGER colleagueIsBack AFTER UPDATE OF isActivated ON memberships
  WHEN OLD.isActivated = '0' AND NEW.isActivated != '0'
BEGIN
  DELETE FROM taskRecipients WHERE userID = NEW.userID AND stepID IS NULL AND eventID IN (
    SELECT eventID FROM taskDays AS day
    WHERE quorlID = NEW.quorlID AND isDone = 0 AND deadline BETWEEN 1 AND unixepoch() AND EXISTS (
      SELECT 1 FROM taskDays AS later
      WHERE taskID = day.taskID AND dayID > day.dayID AND deadline BETWEEN day.deadline + 1 AND unixepoch()));
END;

CREATE TRIGGER colleagueLeft AFTER UPDATE OF isActivated, states ON memberships
  WHEN OLD.isActivated != '0' AND (NEW.isActivated = '0' OR OLD.states != NEW.states)
BEGIN
  INSERT OR IGNORE INTO leavers VALUES (NEW.userID, NEW.quorlID);
END;

CREATE TRIGGER helperActivated AFTER UPDATE OF isActivated ON memberships WHEN OLD.isActivated != NEW.isActivated
BEGIN
  UPDATE works SET isHandedOver = 0 WHERE userID = OLD.userID AND day >= unixepoch() / 86400 - 1
    AND quorlID = OLD.quorlID AND NEW.isActivated = '0';
  UPDATE workDays SET isStale = 1 WHERE quorlID = OLD.quorlID;
END;

CREATE TRIGGER membershipsAddedForSearch AFTER INSERT ON memberships
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('user', NEW.userID);
END;

CREATE TRIGGER membershipsChangedForSearch AFTER UPDATE OF isActivated ON memberships
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('user', NEW.userID);
END;

CREATE INDEX membershipsOfUser ON memberships (userID);

CREATE TRIGGER membershipsRemovedForSearch AFTER DELETE ON memberships
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('user', OLD.userID);
END;

CREATE TABLE memorized (
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  listType TEXT NOT NULL CHECK (listType IN ('watchList', 'favList')),
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  tags TEXT NOT NULL,
  notes TEXT NOT NULL,
  remindTime INTEGER,
  hasReminded INTEGER NOT NULL DEFAULT 0,
  createTime INTEGER NOT NULL,
  PRIMARY KEY (userID, listType, kind, entryID, dayID)
) STRICT, WITHOUT ROWID;

CREATE INDEX memorizedOfEntry ON memorized (kind, entryID, dayID);

CREATE INDEX reminders ON memorized (userID, remindTime) WHERE remindTime IS NOT NULL AND hasReminded = 0;

CREATE TABLE metaTypes (
  ID INTEGER PRIMARY KEY,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  type TEXT NOT NULL CHECK (type IN ('tag', 'text', 'select', 'mselect')),
  name TEXT NOT NULL,
  choices TEXT NOT NULL DEFAULT '[]' -- JSON: names
) STRICT;

CREATE TABLE minibarArticles (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  title TEXT NOT NULL,
  price INTEGER NOT NULL,
  commodityID INTEGER NOT NULL DEFAULT 0,
  isDeleted INTEGER NOT NULL DEFAULT 0 -- charges still refer to it
) STRICT;

CREATE INDEX minibarArticlesOfQuorl ON minibarArticles (quorlID);

CREATE TABLE minibarCharges (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
  articleID INTEGER REFERENCES minibarArticles ON DELETE SET NULL,
  title TEXT NOT NULL, -- name of the article at that time
  count INTEGER NOT NULL,
  price INTEGER NOT NULL, -- total for all pieces
  salesOutlet INTEGER,
  userID INTEGER REFERENCES users ON DELETE SET NULL,
  createTime INTEGER NOT NULL
) STRICT;

CREATE INDEX chargesOfQuorl ON minibarCharges (quorlID, createTime);

CREATE INDEX chargesOfRoom ON minibarCharges (unitID, createTime);

CREATE TABLE minibarContents (
  typeID INTEGER NOT NULL REFERENCES minibarTypes ON DELETE CASCADE,
  articleID INTEGER NOT NULL REFERENCES minibarArticles ON DELETE CASCADE,
  count INTEGER NOT NULL,
  PRIMARY KEY (typeID, articleID)
) STRICT, WITHOUT ROWID;

CREATE INDEX contentsOfArticle ON minibarContents (articleID);

CREATE TABLE minibarRooms (
  typeID INTEGER NOT NULL REFERENCES minibarTypes ON DELETE CASCADE,
  roomTypeID INTEGER NOT NULL REFERENCES roomTypes ON DELETE CASCADE,
  PRIMARY KEY (typeID, roomTypeID)
) STRICT, WITHOUT ROWID;

CREATE INDEX minibarsOfRoomType ON minibarRooms (roomTypeID);

CREATE TABLE minibarTaken (
  minibarID INTEGER NOT NULL REFERENCES minibars ON DELETE CASCADE,
  articleID INTEGER NOT NULL REFERENCES minibarArticles ON DELETE CASCADE,
  count INTEGER NOT NULL,
  PRIMARY KEY (minibarID, articleID)
) STRICT, WITHOUT ROWID;

CREATE INDEX takenOfArticle ON minibarTaken (articleID);

CREATE TABLE minibarTypes (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  title TEXT NOT NULL,
  description TEXT NOT NULL DEFAULT '',
  useForRooms INTEGER NOT NULL DEFAULT 1
) STRICT;

CREATE INDEX minibarTypesOfQuorl ON minibarTypes (quorlID);

CREATE TABLE minibars (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
  typeID INTEGER NOT NULL REFERENCES minibarTypes ON DELETE CASCADE
  , fillTime INTEGER NOT NULL DEFAULT 0
) STRICT;

CREATE UNIQUE INDEX minibarsOfRoom ON minibars (unitID, typeID);

CREATE INDEX minibarsOfType ON minibars (typeID);

CREATE TABLE moments (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  text TEXT NOT NULL,
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL) STRICT;

CREATE INDEX momentsOfCreater ON moments (createrID);

CREATE INDEX momentsOfQuorl ON moments (quorlID);

CREATE TABLE noticeMails (
  userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
  toldUntil INTEGER NOT NULL DEFAULT 0, -- last notification that was mailed, or that needs no email
  tellsUntil INTEGER, -- last notification of an urgent email, or of one that may already have been sent
  mailTime INTEGER NOT NULL DEFAULT 0,
  isWaiting INTEGER NOT NULL DEFAULT 0, -- whether notifications are due for an email
  nextSummary INTEGER -- Unix seconds; NULL: no daily summary; 0: not calculated yet
) STRICT;

CREATE INDEX nextSummaries ON noticeMails (nextSummary) WHERE nextSummary IS NOT NULL;

CREATE INDEX waitingMails ON noticeMails (mailTime) WHERE isWaiting = 1;

CREATE TABLE noticesEndedUntil (time INTEGER NOT NULL) STRICT;

CREATE TABLE notificationChanges (
  userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
  lastChange INTEGER NOT NULL
) STRICT;

CREATE TABLE notifications (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  action TEXT NOT NULL,
  createrID INTEGER NOT NULL REFERENCES users, -- user who did it
  text TEXT NOT NULL DEFAULT '',
  commentID INTEGER,
  timestamp INTEGER NOT NULL,
  isOpen INTEGER NOT NULL DEFAULT 1 -- 0 as soon as it is read or dismissed
  , isAsked INTEGER NOT NULL DEFAULT 0, isPushed INTEGER NOT NULL DEFAULT 0
) STRICT;

CREATE INDEX dueSoon ON notifications (entryID) WHERE action = 'deadline' AND isOpen = 1;

CREATE INDEX notificationsOfEntry ON notifications (kind, entryID, dayID);

CREATE INDEX notificationsOfUser ON notifications (userID, ID);

CREATE INDEX openNotifications ON notifications (userID, kind, entryID, dayID, isAsked, ID) WHERE isOpen = 1;

CREATE TABLE notifiedWorks (
  workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
  notificationID INTEGER NOT NULL REFERENCES notifications ON DELETE CASCADE,
  PRIMARY KEY (workID, notificationID)
) STRICT, WITHOUT ROWID;

CREATE INDEX worksOfNotification ON notifiedWorks (notificationID);

CREATE TABLE orphanFiles (file TEXT PRIMARY KEY) STRICT, WITHOUT ROWID;

CREATE TABLE partnerJobs (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  postID INTEGER NOT NULL REFERENCES posts ON DELETE CASCADE,
  action TEXT NOT NULL,
  label TEXT NOT NULL, -- label of the action at the time of the request
  fields TEXT NOT NULL, -- JSON: the user's input
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL,
  status TEXT NOT NULL DEFAULT 'pending' CHECK (status IN ('pending', 'done', 'failed')),
  results TEXT NOT NULL DEFAULT '[]' -- JSON: markup
) STRICT;

CREATE INDEX jobsOfPost ON partnerJobs (postID);

CREATE UNIQUE INDEX openJobs ON partnerJobs (postID, action) WHERE status = 'pending';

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

CREATE TABLE pollAnswers (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  pollID INTEGER NOT NULL REFERENCES polls ON DELETE CASCADE,
  text TEXT NOT NULL
) STRICT;

CREATE INDEX answersOfPoll ON pollAnswers (pollID);

CREATE TABLE pollRecipients (
  pollID INTEGER NOT NULL REFERENCES polls ON DELETE CASCADE,
  userID INTEGER REFERENCES users ON DELETE CASCADE,
  groupID INTEGER REFERENCES groups ON DELETE CASCADE,
  CHECK ((userID IS NULL) != (groupID IS NULL))
) STRICT;

CREATE INDEX recipientsOfPoll ON pollRecipients (pollID);

CREATE TABLE pollVotes (
  pollID INTEGER NOT NULL REFERENCES polls ON DELETE CASCADE,
  answerID INTEGER NOT NULL REFERENCES pollAnswers ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  createTime INTEGER NOT NULL,
  PRIMARY KEY (pollID, userID, answerID)
) STRICT, WITHOUT ROWID;

CREATE INDEX votesForAnswer ON pollVotes (answerID);

CREATE TABLE polls (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  postID INTEGER NOT NULL UNIQUE REFERENCES posts ON DELETE CASCADE,
  title TEXT NOT NULL,
  text TEXT NOT NULL,
  choice INTEGER NOT NULL, -- maximum number of selected answers; 0: no limit
  isAnonymous INTEGER NOT NULL,
  deadline INTEGER,
  reminder INTEGER,
  isReminded INTEGER NOT NULL DEFAULT 0,
  isForChosen INTEGER NOT NULL, -- only for pollRecipients, not for all recipients of the post
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL
) STRICT;

CREATE INDEX pollsByEnd ON polls (deadline) WHERE deadline IS NOT NULL;

CREATE INDEX pollsToRemind ON polls (reminder) WHERE isReminded = 0;

CREATE TABLE postRecipients (
  postID INTEGER NOT NULL REFERENCES posts ON DELETE CASCADE,
  userID INTEGER REFERENCES users ON DELETE CASCADE,
  groupID INTEGER REFERENCES groups ON DELETE CASCADE,
  isReader INTEGER NOT NULL DEFAULT 0, -- may read it, but isn't a recipient
  CHECK ((userID IS NULL) != (groupID IS NULL))
) STRICT;

CREATE INDEX postsOfGroup ON postRecipients (groupID) WHERE groupID IS NOT NULL;

CREATE INDEX postsOfRecipient ON postRecipients (userID) WHERE userID IS NOT NULL;

CREATE INDEX recipientsOfPost ON postRecipients (postID, groupID, userID);

CREATE TABLE posts (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  kind TEXT NOT NULL,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  title TEXT NOT NULL,
  text TEXT NOT NULL,
  readPublic INTEGER NOT NULL, -- 2: visible to everybody in the quorl; otherwise to the recipients
  recipientEdit INTEGER NOT NULL DEFAULT 0,
  tags TEXT NOT NULL DEFAULT '', -- comma-separated
  isTemplate INTEGER NOT NULL DEFAULT 0, -- contains a template or draft
  isDraft INTEGER NOT NULL DEFAULT 0,
  templateID INTEGER,
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL, -- time of publication, which may be in the future
  lastAction INTEGER NOT NULL, -- time of the last change or comment
  isTold INTEGER NOT NULL DEFAULT 1, -- 0 until users are notified of a post that is published later
  endTime INTEGER, -- from then on it is in everybody's archive
  options TEXT NOT NULL DEFAULT '{}' -- JSON: how the end was selected, and properties of a single kind of post
) STRICT;

CREATE TRIGGER postsAddedForSearch AFTER INSERT ON posts
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES (NEW.kind, NEW.ID);
END;

CREATE INDEX postsByAction ON posts (kind, isTemplate, lastAction, ID, quorlID);

CREATE INDEX postsByCreation ON posts (kind, isTemplate, createTime, ID, quorlID);

CREATE INDEX postsByEnd ON posts (endTime) WHERE endTime IS NOT NULL;

CREATE TRIGGER postsChangedForSearch AFTER UPDATE OF title, text, tags, createTime, isTemplate ON posts
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES (NEW.kind, NEW.ID);
END;

CREATE INDEX postsOfPerson ON posts (createrID);

CREATE INDEX postsOfQuorl ON posts (quorlID);

CREATE TRIGGER postsRemovedForSearch AFTER DELETE ON posts
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES (OLD.kind, OLD.ID);
END;

CREATE INDEX postsToTell ON posts (createTime) WHERE isTold = 0;

CREATE TABLE postsBeingTold (
  postID INTEGER PRIMARY KEY REFERENCES posts ON DELETE CASCADE,
  publisherID INTEGER NOT NULL REFERENCES users,
  toldUntil INTEGER NOT NULL DEFAULT 0 -- ID of the last user who was notified
  , action TEXT NOT NULL DEFAULT 'create'
) STRICT;

CREATE TABLE pushClients (
  endpoint TEXT PRIMARY KEY, -- URL at the push service
  keys TEXT NOT NULL, -- JSON: keys for encrypting messages to this client
  session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE
) STRICT, WITHOUT ROWID;

CREATE INDEX clientsOfSession ON pushClients (session);

CREATE TABLE pushedUntil (notificationID INTEGER NOT NULL) STRICT;

CREATE TABLE pushes (
  notificationID INTEGER NOT NULL REFERENCES notifications ON DELETE CASCADE,
  endpoint TEXT NOT NULL REFERENCES pushClients ON DELETE CASCADE,
  PRIMARY KEY (notificationID, endpoint)
) STRICT, WITHOUT ROWID;

CREATE INDEX pushesOfClient ON pushes (endpoint);

CREATE TABLE questResponses (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  kind TEXT NOT NULL, -- identifies, with the next two columns, the task, room or machine
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  questID INTEGER NOT NULL REFERENCES quests ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users,
  activeUserID INTEGER NOT NULL REFERENCES users,
  state TEXT NOT NULL,
  response TEXT,
  comment TEXT,
  createTime INTEGER NOT NULL,
  formerResponse TEXT, -- JSON
  meta TEXT -- JSON: the entry that was created from this answer
) STRICT;

CREATE INDEX answersOfPerson ON questResponses (activeUserID, createTime);

CREATE INDEX responsesOfEntry ON questResponses (kind, entryID, dayID, questID);

CREATE INDEX responsesOfQuest ON questResponses (questID);

CREATE TABLE quests (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  checklistID INTEGER NOT NULL REFERENCES checklists ON DELETE CASCADE,
  formerQuestID INTEGER,
  pos INTEGER NOT NULL, -- position in the checklist, from 1
  quest TEXT NOT NULL,
  questType TEXT NOT NULL,
  response TEXT NOT NULL,
  meta TEXT NOT NULL DEFAULT '{}', -- JSON
  asset TEXT -- JSON
) STRICT;

CREATE INDEX questsOfChecklist ON quests (checklistID, pos);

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

CREATE TABLE quorls (
  ID INTEGER PRIMARY KEY,
  name TEXT NOT NULL,
  logo TEXT,
  language TEXT NOT NULL,
  mainColor TEXT NOT NULL,
  timezone TEXT NOT NULL,
  domain TEXT UNIQUE,
  edition TEXT NOT NULL DEFAULT '',
  approvedDevicesOnly INTEGER NOT NULL DEFAULT 0,
  products TEXT NOT NULL DEFAULT '[]', -- JSON
  tmTools TEXT NOT NULL DEFAULT '[]', -- JSON
  globals TEXT NOT NULL DEFAULT '{}', -- JSON: further fields of the response to quorl/current.json
  createTime INTEGER NOT NULL,
  lastChange INTEGER NOT NULL
  , options TEXT NOT NULL DEFAULT '{}', networks TEXT NOT NULL DEFAULT '[]', passwordPolicies TEXT NOT NULL DEFAULT '[]', privacyTime INTEGER NOT NULL DEFAULT 0, chain TEXT, asksForTerms INTEGER NOT NULL DEFAULT 1, kind TEXT NOT NULL DEFAULT 'hotel' CHECK (kind IN ('hotel', 'office')), listsGiven TEXT
) STRICT;

CREATE TABLE reactions (
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  commentID INTEGER NOT NULL, -- 0: the entry itself
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  reactionTypeID INTEGER NOT NULL,
  PRIMARY KEY (kind, entryID, dayID, commentID, userID)
) STRICT, WITHOUT ROWID;

CREATE TABLE regroupedDays (eventID INTEGER PRIMARY KEY REFERENCES taskDays ON DELETE CASCADE) STRICT;

CREATE TABLE remindedUntil (time INTEGER NOT NULL) STRICT;

CREATE TABLE "reportRuns" (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  scheduleID INTEGER NOT NULL REFERENCES reportSchedules ON DELETE CASCADE,
  day INTEGER NOT NULL, -- due date, as days since 1970
  time INTEGER NOT NULL,
  state TEXT NOT NULL DEFAULT 'due' CHECK (state IN ('due', 'made', 'done', 'failed')),
  fileTitle TEXT,
  quorlIDs TEXT NOT NULL DEFAULT '[]', -- JSON: hotels in the report
  failure TEXT, leftOut TEXT NOT NULL DEFAULT '[]', quorlID INTEGER, createrID INTEGER, reportType TEXT, meta TEXT, mailedTo TEXT NOT NULL DEFAULT '[]',
  UNIQUE (scheduleID, time)
) STRICT;

CREATE INDEX unfinishedRuns ON reportRuns (state) WHERE state IN ('due', 'made');

CREATE TABLE reportSchedules (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  createrID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  createTime INTEGER NOT NULL,
  reportName TEXT NOT NULL,
  reportType TEXT NOT NULL,
  time TEXT NOT NULL, -- JSON: days and time, as selected by the user
  outputAs TEXT NOT NULL CHECK (outputAs IN ('email', 'article', 'analytics')),
  recipientEmails TEXT NOT NULL DEFAULT '',
  outputObjectID INTEGER,
  meta TEXT NOT NULL, -- JSON
  reportStatus TEXT NOT NULL DEFAULT 'active' CHECK (reportStatus IN ('active', 'paused')),
  pauseReason TEXT,
  nextDay INTEGER, -- NULL if the schedule has ended
  nextTime INTEGER
  , quorlIDs TEXT NOT NULL DEFAULT '[]'
) STRICT;

CREATE INDEX schedulesOfQuorl ON reportSchedules (quorlID);

CREATE INDEX schedulesToCome ON reportSchedules (nextTime) WHERE reportStatus = 'active';

CREATE TABLE rights (
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  groupID INTEGER REFERENCES groups ON DELETE CASCADE, -- NULL: every member
  module TEXT NOT NULL,
  action TEXT NOT NULL
) STRICT;

CREATE INDEX rightsOfQuorl ON rights (quorlID);

CREATE TABLE roomEvents (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
  event TEXT NOT NULL CHECK (event IN ('came', 'left', 'dnd', 'dndOver', 'clean', 'inspected')),
  createTime INTEGER NOT NULL
) STRICT;

CREATE INDEX eventsInRoom ON roomEvents (unitID, createTime);

CREATE INDEX guestsInRoom ON roomEvents (unitID, createTime) WHERE event IN ('came', 'left');

CREATE TABLE roomTypeUnits (
  roomTypeID INTEGER NOT NULL REFERENCES roomTypes ON DELETE CASCADE,
  unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
  PRIMARY KEY (roomTypeID, unitID)
) STRICT, WITHOUT ROWID;

CREATE INDEX roomTypesOfUnit ON roomTypeUnits (unitID);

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

CREATE TABLE routineGroups (
  routineID INTEGER NOT NULL REFERENCES routines ON DELETE CASCADE,
  groupID INTEGER NOT NULL REFERENCES groups ON DELETE CASCADE,
  capacity INTEGER NOT NULL, -- credits per day, for each member
  PRIMARY KEY (routineID, groupID)
) STRICT, WITHOUT ROWID;

CREATE INDEX routinesOfGroup ON routineGroups (groupID);

CREATE VIEW routineHelpers AS
  SELECT routineID, userID, capacity, sections FROM (
    SELECT routineID, userID, capacity, sections FROM routineStaff
    UNION ALL
    SELECT routineID, userID, max(capacity), '[]' FROM routineGroups JOIN groupMembers USING (groupID)
    GROUP BY routineID, userID
  ) JOIN routines ON routines.ID = routineID JOIN memberships USING (quorlID, userID)
  WHERE isActivated != '0';

CREATE TABLE routineStaff (
  routineID INTEGER NOT NULL REFERENCES routines ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  capacity INTEGER NOT NULL, -- credits per day
  sections TEXT NOT NULL DEFAULT '[]', -- JSON: IDs of the sections where the user works; empty: all
  PRIMARY KEY (routineID, userID)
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

CREATE TABLE searchChanges (
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  PRIMARY KEY (kind, entryID)
) STRICT, WITHOUT ROWID;

CREATE TABLE searchPlaces (
  ID INTEGER PRIMARY KEY, -- begins with the entry's time, so that the newest entries are found without sorting
  kind TEXT NOT NULL,
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL,
  UNIQUE (kind, entryID, dayID)
) STRICT;

CREATE VIRTUAL TABLE searchTerms USING fts5vocab (searchWords, row);

CREATE VIRTUAL TABLE searchWords USING fts5 (
  words, content = '', contentless_delete = 1, detail = none, prefix = '1 2 3 4 5 6', tokenize = "ascii tokenchars '@#!~'");

CREATE TABLE sessions (
  hash TEXT PRIMARY KEY, -- hashed session ID, which only the device knows
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  deviceID TEXT NOT NULL,
  appOS TEXT NOT NULL,
  webAppVersion TEXT NOT NULL,
  lastUse INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

CREATE INDEX sessionsOfUser ON sessions (userID);

CREATE TABLE settingGroups (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  roomTypeID INTEGER NOT NULL REFERENCES roomTypes ON DELETE CASCADE,
  routineID INTEGER NOT NULL REFERENCES routines ON DELETE CASCADE,
  isActive INTEGER NOT NULL DEFAULT 1
) STRICT;

CREATE UNIQUE INDEX settingGroupsOfRoomType ON settingGroups (roomTypeID, routineID);

CREATE INDEX settingGroupsOfRoutine ON settingGroups (routineID);

CREATE TABLE showsInactive (quorlID INTEGER PRIMARY KEY REFERENCES quorls ON DELETE CASCADE) STRICT;

CREATE TABLE smartTags (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER REFERENCES quorls ON DELETE CASCADE,
  typeName TEXT NOT NULL, -- "brisq" for the hotel's own tags, "nfc" for others, which are identified by their serial number
  code TEXT NOT NULL,
  createTime INTEGER NOT NULL
) STRICT;

CREATE UNIQUE INDEX tagsByCode ON smartTags (code, typeName);

CREATE INDEX tagsOfQuorl ON smartTags (quorlID);

CREATE TABLE sqlite_sequence(name,seq);

CREATE TABLE staleNames (
  session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,
  name TEXT NOT NULL, sentTime INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (session, name)
) STRICT, WITHOUT ROWID;

CREATE TABLE stayLists (
  quorlID INTEGER PRIMARY KEY REFERENCES quorls ON DELETE CASCADE,
  path TEXT, -- NULL if the hotel's file no longer names a list
  taken TEXT, -- size and modification time of the last file that was read
  readTime INTEGER,
  day INTEGER, -- last day for which a list contained the guests in the hotel
  failure TEXT, -- why a newer list couldn't be used
  problems TEXT NOT NULL DEFAULT '[]' -- JSON: rows that couldn't be read
) STRICT;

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

CREATE INDEX openStays ON stays (unitID) WHERE state != 'left';

CREATE INDEX staysByDay ON stays (arrival, departure);

CREATE INDEX staysInRoom ON stays (unitID, departure);

CREATE TABLE tagObjects (
  tagID INTEGER NOT NULL REFERENCES smartTags ON DELETE CASCADE,
  objType TEXT NOT NULL CHECK (objType IN ('roomLocation', 'article', 'asset')),
  objID INTEGER NOT NULL,
  PRIMARY KEY (tagID, objType, objID)
) STRICT, WITHOUT ROWID;

CREATE INDEX tagsOfObject ON tagObjects (objType, objID);

CREATE TABLE taskAlarms (
  eventID INTEGER NOT NULL REFERENCES taskDays ON DELETE CASCADE,
  type TEXT NOT NULL,
  time INTEGER NOT NULL, rang INTEGER,
  PRIMARY KEY (eventID, type)
) STRICT, WITHOUT ROWID;

CREATE INDEX nextAlarms ON taskAlarms (rang, time);

CREATE TABLE taskDays (
  eventID INTEGER PRIMARY KEY AUTOINCREMENT,
  taskID INTEGER NOT NULL REFERENCES tasks ON DELETE CASCADE,
  dayID INTEGER NOT NULL, -- originally planned date as YYYYMMDD; 0 if it neither repeats nor is shown in the calendar
  versionID INTEGER NOT NULL REFERENCES taskVersions,
  deadline INTEGER NOT NULL, -- 0 if there is none
  state TEXT NOT NULL,
  stateTime INTEGER NOT NULL,
  isDone INTEGER NOT NULL GENERATED ALWAYS AS (state = 'done') STORED,
  secondaryState TEXT NOT NULL DEFAULT '',
  parkingReason TEXT NOT NULL DEFAULT '',
  -- Copies of columns of the task and its version, so that lists read only this table.
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  list TEXT NOT NULL,
  type TEXT NOT NULL,
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL,
  priority INTEGER NOT NULL,
  categoryID INTEGER,
  locationID INTEGER,
  isPublic INTEGER NOT NULL,
  -- Tasks that still have to be assigned come first. Guest requests are sorted by priority alone.
  rank INTEGER NOT NULL GENERATED ALWAYS AS (iif(state = 'inDispatch' AND list != 'guest', 0, 4 - priority)) STORED,
  place INTEGER NOT NULL GENERATED ALWAYS AS (coalesce(locationID, 0)) STORED, planned INTEGER NOT NULL DEFAULT 0,
  UNIQUE (taskID, dayID)
) STRICT;

CREATE INDEX daysByCreation ON taskDays (quorlID, list, isDone, createTime);

CREATE INDEX daysByDeadline ON taskDays (quorlID, list, isDone, deadline);

CREATE INDEX daysByLocation ON taskDays (quorlID, list, isDone, place, createTime);

CREATE INDEX daysByRank ON taskDays (quorlID, list, isDone, rank, createTime);

CREATE INDEX daysByState ON taskDays (quorlID, list, isDone, stateTime);

CREATE INDEX daysOfCreater ON taskDays (createrID, isDone);

CREATE INDEX daysOfVersion ON taskDays (versionID);

CREATE INDEX daysThatCameUp ON taskDays (quorlID, list, createTime, taskID, isDone, stateTime);

CREATE INDEX daysThatWereDone ON taskDays (quorlID, list, stateTime, taskID, createTime, planned) WHERE isDone = 1;

CREATE INDEX parkedDays ON taskDays (secondaryState) WHERE secondaryState != '';

CREATE TRIGGER taskDayDeleted AFTER DELETE ON taskDays
BEGIN
  DELETE FROM taskVersions WHERE ID = OLD.versionID
    AND NOT EXISTS (SELECT 1 FROM taskDays WHERE versionID = OLD.versionID)
    AND NOT EXISTS (SELECT 1 FROM tasks WHERE versionID = OLD.versionID);
END;

CREATE TRIGGER taskDaysAddedForSearch AFTER INSERT ON taskDays
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('task', NEW.taskID);
END;

CREATE TRIGGER taskDaysChangedForSearch AFTER UPDATE OF versionID, createTime ON taskDays
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('task', NEW.taskID);
END;

CREATE TRIGGER taskDaysRemovedForSearch AFTER DELETE ON taskDays
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('task', OLD.taskID);
END;

CREATE INDEX walksAndInspections ON taskDays (type, isDone, deadline) WHERE type IN ('WALK', 'INSPECTION');

CREATE TABLE taskDispatchers (
  eventID INTEGER NOT NULL REFERENCES taskDays ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  PRIMARY KEY (eventID, userID)
) STRICT, WITHOUT ROWID;

CREATE TABLE taskEdits (
  taskID INTEGER NOT NULL REFERENCES tasks ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL
  , firstDay INTEGER, lastDay INTEGER
) STRICT;

CREATE INDEX editsOfTask ON taskEdits (taskID);

CREATE TABLE taskGroups (
  groupID INTEGER NOT NULL REFERENCES groups ON DELETE CASCADE,
  versionID INTEGER NOT NULL REFERENCES taskVersions ON DELETE CASCADE,
  PRIMARY KEY (versionID, groupID)
) STRICT, WITHOUT ROWID;

CREATE INDEX versionsOfGroup ON taskGroups (groupID);

CREATE TABLE taskHistory (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  eventID INTEGER NOT NULL REFERENCES taskDays ON DELETE CASCADE,
  userID INTEGER, -- the recipient whose state changed; NULL: the whole task
  createrID INTEGER NOT NULL REFERENCES users,
  action TEXT NOT NULL,
  state TEXT NOT NULL, -- state of the task after the action
  result TEXT NOT NULL DEFAULT '',
  fields TEXT, -- JSON: further input for the action
  createTime INTEGER NOT NULL
) STRICT;

CREATE INDEX historyOfDay ON taskHistory (eventID);

CREATE TRIGGER taskHistoryAddedForSearch AFTER INSERT ON taskHistory
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) SELECT 'task', taskID FROM taskDays WHERE eventID = NEW.eventID AND NEW.fields IS NOT NULL;
END;

CREATE TABLE taskRecipients (
  eventID INTEGER NOT NULL REFERENCES taskDays ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  state TEXT NOT NULL,
  since INTEGER NOT NULL, stepID INTEGER,
  PRIMARY KEY (eventID, userID)
) STRICT, WITHOUT ROWID;

CREATE INDEX daysOfRecipient ON taskRecipients (userID, state);

CREATE TABLE taskVersions (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  type TEXT NOT NULL,
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL,
  priority INTEGER NOT NULL, -- from 0 (low) to 3 (highest)
  categoryID INTEGER,
  locationID INTEGER,
  isPublic INTEGER NOT NULL,
  title TEXT NOT NULL,
  text TEXT NOT NULL,
  catExtra TEXT NOT NULL DEFAULT '',
  locExtra TEXT NOT NULL DEFAULT '',
  checklistID INTEGER REFERENCES checklists ON DELETE SET NULL,
  dataTypeID INTEGER,
  customFieldPoolID INTEGER,
  options TEXT NOT NULL -- JSON: all properties that lists don't filter by
) STRICT;

CREATE INDEX taggedTasks ON taskVersions (ID) WHERE options ->> 'tags' != '[]';

CREATE TRIGGER taskVersionsChangedForSearch AFTER UPDATE OF title, text, catExtra, locExtra, categoryID, locationID, options ON taskVersions
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) SELECT 'task', taskID FROM taskDays WHERE versionID = NEW.ID;
END;

CREATE INDEX versionsOfChecklist ON taskVersions (checklistID) WHERE checklistID IS NOT NULL;

CREATE INDEX versionsOfPool ON taskVersions (customFieldPoolID) WHERE customFieldPoolID IS NOT NULL;

CREATE INDEX versionsOfTemplate ON taskVersions (options ->> 'templateID') WHERE options ->> 'templateID' IS NOT NULL;

CREATE TABLE tasks (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  list TEXT NOT NULL, -- the list that contains the task
  versionID INTEGER NOT NULL REFERENCES taskVersions, -- content of future occurrences
  ticket INTEGER,
  isTemplate INTEGER NOT NULL DEFAULT 0, -- contains a template or draft
  isDraft INTEGER NOT NULL DEFAULT 0,
  includeInAnalytics INTEGER NOT NULL DEFAULT 0,
  repeatType TEXT NOT NULL DEFAULT 'noRepeat',
  rate INTEGER NOT NULL DEFAULT 1,
  dayOfWeek TEXT NOT NULL DEFAULT '[]', -- JSON: weekdays, Monday is 1
  firstDay INTEGER, -- days since 1970, in the time zone of the hotel
  lastDay INTEGER,
  seconds INTEGER NOT NULL DEFAULT 0, -- time of day, in seconds since midnight
  nextDay INTEGER -- the first occurrence that isn't stored yet
  , dayInMonth INTEGER, formerRules TEXT NOT NULL DEFAULT '[]'
) STRICT;

CREATE INDEX seriesOfQuorl ON tasks (quorlID, list, includeInAnalytics) WHERE repeatType != 'noRepeat';

CREATE INDEX seriesToGrow ON tasks (nextDay) WHERE nextDay IS NOT NULL;

CREATE TRIGGER taskDeleted AFTER DELETE ON tasks
BEGIN
  DELETE FROM taskVersions WHERE ID = OLD.versionID
    AND NOT EXISTS (SELECT 1 FROM taskDays WHERE versionID = OLD.versionID);
END;

CREATE TRIGGER tasksChangedForSearch AFTER UPDATE OF isDraft ON tasks
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('task', NEW.ID);
END;

CREATE INDEX tasksOfTicket ON tasks (ticket) WHERE ticket IS NOT NULL;

CREATE INDEX tasksOfVersion ON tasks (versionID);

CREATE INDEX ticketsOfTasks ON tasks (quorlID, list, ticket);

CREATE TABLE templateRights (
  templateID INTEGER NOT NULL REFERENCES templates ON DELETE CASCADE,
  userID INTEGER REFERENCES users ON DELETE CASCADE,
  groupID INTEGER REFERENCES groups ON DELETE CASCADE,
  action TEXT NOT NULL CHECK (action IN ('use', 'edit')),
  CHECK ((userID IS NULL) != (groupID IS NULL))
) STRICT;

CREATE INDEX rightsOfTemplate ON templateRights (templateID);

CREATE TABLE templateUses (
  templateID INTEGER NOT NULL REFERENCES templates ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  time INTEGER NOT NULL,
  PRIMARY KEY (userID, templateID)
) STRICT, WITHOUT ROWID;

CREATE INDEX usesOfTemplate ON templateUses (templateID);

CREATE TABLE templates (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  type TEXT NOT NULL, -- type of the form
  itemType TEXT NOT NULL, -- kind of entry, as sent by the form
  kind TEXT NOT NULL, -- with the next two columns: the hidden entry that has the content
  entryID INTEGER NOT NULL,
  dayID INTEGER NOT NULL DEFAULT 0,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  isDraft INTEGER NOT NULL,
  title TEXT NOT NULL,
  description TEXT NOT NULL,
  words TEXT NOT NULL, -- normalised words of title and description for the search, each after a space
  categoryID INTEGER REFERENCES treeNodes ON DELETE SET NULL,
  base TEXT, -- 'named': only users and groups in templateRights may use it
  options TEXT NOT NULL, -- JSON, as sent by the form
  createrID INTEGER NOT NULL REFERENCES users,
  createTime INTEGER NOT NULL,
  UNIQUE (kind, entryID, dayID)
) STRICT;

CREATE INDEX draftsOfUser ON templates (createrID) WHERE isDraft = 1;

CREATE INDEX templatesOfQuorl ON templates (quorlID, type, isDraft);

CREATE TABLE tickets (
  hash TEXT PRIMARY KEY,
  purpose TEXT NOT NULL,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  createTime INTEGER NOT NULL,
  expires INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

CREATE INDEX ticketsOfUser ON tickets (userID);

CREATE TABLE tippReaders (
  tippID INTEGER NOT NULL REFERENCES tipps ON DELETE CASCADE,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  viewTime INTEGER NOT NULL,
  ignore INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (tippID, userID)
) STRICT, WITHOUT ROWID;

CREATE TABLE tipps (
  ID INTEGER PRIMARY KEY,
  isUpdate INTEGER NOT NULL,
  title TEXT NOT NULL, -- may contain markup
  content TEXT NOT NULL,
  important INTEGER NOT NULL DEFAULT 0,
  createTime INTEGER NOT NULL,
  validUntil INTEGER
) STRICT;

CREATE TABLE treeNodes (
  ID INTEGER PRIMARY KEY,
  tree TEXT NOT NULL, -- a TreeName of core/org/trees.ts
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  parentID INTEGER REFERENCES treeNodes ON DELETE CASCADE, -- NULL: the root
  name TEXT NOT NULL,
  fields TEXT NOT NULL DEFAULT '{}', -- JSON: further fields in responses
  createTime INTEGER NOT NULL
) STRICT;

CREATE INDEX nodesOfParent ON treeNodes (parentID);

CREATE INDEX nodesOfTree ON treeNodes (tree, quorlID);

CREATE TRIGGER treeNodesChangedForSearch AFTER UPDATE OF name, parentID ON treeNodes
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) 
    WITH RECURSIVE below (ID) AS (
      VALUES (NEW.ID)
      UNION ALL SELECT treeNodes.ID FROM below JOIN treeNodes ON parentID = below.ID)
    SELECT 'task', taskID FROM taskDays
    WHERE quorlID = NEW.quorlID AND (locationID IN below OR categoryID IN below)
    UNION ALL SELECT 'calendar', taskID FROM appointmentVersions WHERE locationID IN below;
END;

CREATE TABLE "uploadRemovals" (
  ticket TEXT NOT NULL REFERENCES uploadSessions ON DELETE CASCADE,
  name TEXT NOT NULL, -- name of a file on the disk, URL of a link, or the linked entry as JSON
  PRIMARY KEY (ticket, name)
) STRICT, WITHOUT ROWID;

CREATE TABLE uploadSessions (
  ticket TEXT PRIMARY KEY, -- hashed
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  poolID INTEGER REFERENCES attachmentPools ON DELETE SET NULL, -- the files that the form had when it was opened
  createTime INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

CREATE TABLE users (
  ID INTEGER PRIMARY KEY,
  login TEXT UNIQUE, -- normalised by loginKey()
  password TEXT, -- hashed; NULL: no login with a password
  signsOn INTEGER NOT NULL DEFAULT 0, -- whether the user signs in through the identity provider
  isDemo INTEGER NOT NULL DEFAULT 0, -- whether this is a demo login, with the common password
  name TEXT NOT NULL,
  givenName TEXT NOT NULL DEFAULT '',
  surName TEXT NOT NULL DEFAULT '',
  email TEXT,
  image TEXT,
  gender TEXT NOT NULL DEFAULT 'unknown',
  position TEXT NOT NULL DEFAULT '',
  department TEXT NOT NULL DEFAULT '',
  role TEXT NOT NULL DEFAULT '',
  homequorlID INTEGER NOT NULL REFERENCES quorls,
  language TEXT,
  startingPage TEXT,
  lastLogin INTEGER,
  lastChange INTEGER NOT NULL
  , chosenGender TEXT, telefon TEXT NOT NULL DEFAULT '', personnelNumber TEXT NOT NULL DEFAULT '', birthDate INTEGER, startDate INTEGER, passwordTime INTEGER NOT NULL DEFAULT 0, pin TEXT, isNew INTEGER NOT NULL DEFAULT 0, needsPassword INTEGER NOT NULL DEFAULT 0, needsPin INTEGER NOT NULL DEFAULT 0, options TEXT NOT NULL DEFAULT '{}', browserLanguage TEXT, loginWords TEXT
) STRICT;

CREATE TRIGGER usersAddedForSearch AFTER INSERT ON users
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('user', NEW.ID);
END;

CREATE INDEX usersByEmail ON users (email COLLATE NOCASE) WHERE email IS NOT NULL;

CREATE INDEX usersByLoginWords ON users (loginWords);

CREATE TRIGGER usersChangedForSearch AFTER UPDATE OF name, position, department ON users
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('user', NEW.ID);
END;

CREATE TRIGGER usersRemovedForSearch AFTER DELETE ON users
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('user', OLD.ID);
END;

CREATE TABLE versionApprovals (
  versionID INTEGER NOT NULL REFERENCES articleVersions ON DELETE CASCADE,
  reviewerID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  PRIMARY KEY (versionID, reviewerID)
) STRICT, WITHOUT ROWID;

CREATE TABLE versionReaders (
  articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
  version INTEGER NOT NULL,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  readTime INTEGER NOT NULL,
  PRIMARY KEY (articleID, version, userID)
) STRICT, WITHOUT ROWID;

CREATE TABLE wikiPages (
  articleID INTEGER PRIMARY KEY REFERENCES articles ON DELETE CASCADE,
  categoryID INTEGER NOT NULL REFERENCES treeNodes ON DELETE CASCADE, -- category of the import; users may have moved the article since
  pageID TEXT NOT NULL,
  digest TEXT NOT NULL, -- hash of the page's content in the wiki
  isInactive INTEGER NOT NULL DEFAULT 0, -- whether the page was removed from the wiki
  UNIQUE (categoryID, pageID)
) STRICT;

CREATE TRIGGER wikiPagesChangedForSearch AFTER UPDATE OF isInactive ON wikiPages
BEGIN
  INSERT OR IGNORE INTO searchChanges (kind, entryID) VALUES ('article', NEW.articleID);
END;

CREATE TABLE wikiTags (
  categoryID INTEGER NOT NULL REFERENCES treeNodes ON DELETE CASCADE,
  tag TEXT NOT NULL,
  brand TEXT NOT NULL, -- '': all brands
  PRIMARY KEY (categoryID, tag, brand)
) STRICT, WITHOUT ROWID;

CREATE TABLE workAssignments (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
  userID INTEGER REFERENCES users ON DELETE SET NULL, -- NULL: the assignment was removed
  createTime INTEGER NOT NULL
) STRICT;

CREATE INDEX assignmentsOfWork ON workAssignments (workID);

CREATE TABLE workChanges (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  workID INTEGER NOT NULL REFERENCES works ON DELETE CASCADE,
  newStatus TEXT NOT NULL, -- status, or "abort"
  userID INTEGER REFERENCES users ON DELETE SET NULL, -- NULL for automatic changes
  result TEXT, -- markup: why the work was rejected
  createTime INTEGER NOT NULL
  , conditions TEXT
) STRICT;

CREATE INDEX changesOfPerson ON workChanges (userID, createTime);

CREATE INDEX changesOfWork ON workChanges (workID);

CREATE TABLE workDays (
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  flavour TEXT NOT NULL,
  day INTEGER NOT NULL,
  isStale INTEGER NOT NULL DEFAULT 0,
  hasBegun INTEGER NOT NULL DEFAULT 0, -- whether overnight changes have been applied, since days can also be planned in advance
  PRIMARY KEY (quorlID, flavour, day)
) STRICT, WITHOUT ROWID;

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

CREATE INDEX worksOfChecklist ON workEntries (checklistID) WHERE checklistID IS NOT NULL;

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
  options TEXT NOT NULL DEFAULT '{}') STRICT;

CREATE INDEX labelsOfQuorl ON workLabels (quorlID, flavour);

CREATE TABLE workModules (
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  flavour TEXT NOT NULL CHECK (flavour IN ('housekeeping', 'ppm')),
  settings TEXT NOT NULL DEFAULT '{}', -- JSON
  PRIMARY KEY (quorlID, flavour)
) STRICT, WITHOUT ROWID;

CREATE TABLE workSections (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  name TEXT NOT NULL
) STRICT;

CREATE INDEX sectionsOfQuorl ON workSections (quorlID);

CREATE TABLE workSettings (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  settingGroupID INTEGER NOT NULL REFERENCES settingGroups ON DELETE CASCADE,
  settingCondition TEXT NOT NULL CHECK (settingCondition IN ('checkin', 'stay', 'checkout', 'commonArea')),
  priority INTEGER,
  credits REAL NOT NULL DEFAULT 0,
  checklistID INTEGER REFERENCES checklists ON DELETE SET NULL
) STRICT;

CREATE UNIQUE INDEX settingsOfGroup ON workSettings (settingGroupID, settingCondition);

CREATE TABLE workSums (
  quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
  userID INTEGER NOT NULL, -- 0: the whole hotel
  day INTEGER NOT NULL,
  cleanHadCheckout INTEGER NOT NULL DEFAULT 0,
  cleanHadStay INTEGER NOT NULL DEFAULT 0,
  cleanHadPrevious INTEGER NOT NULL DEFAULT 0,
  cleanHadArrival INTEGER NOT NULL DEFAULT 0,
  cleanDoneCheckout INTEGER NOT NULL DEFAULT 0,
  cleanDoneStay INTEGER NOT NULL DEFAULT 0,
  cleanDonePrevious INTEGER NOT NULL DEFAULT 0,
  cleanDoneArrival INTEGER NOT NULL DEFAULT 0,
  cleanTimedCheckout INTEGER NOT NULL DEFAULT 0,
  cleanTimedStay INTEGER NOT NULL DEFAULT 0,
  cleanTimedPrevious INTEGER NOT NULL DEFAULT 0,
  cleanTimedArrival INTEGER NOT NULL DEFAULT 0,
  cleanSecondsCheckout INTEGER NOT NULL DEFAULT 0,
  cleanSecondsStay INTEGER NOT NULL DEFAULT 0,
  cleanSecondsPrevious INTEGER NOT NULL DEFAULT 0,
  cleanSecondsArrival INTEGER NOT NULL DEFAULT 0,
  inspectHadCheckout INTEGER NOT NULL DEFAULT 0,
  inspectHadStay INTEGER NOT NULL DEFAULT 0,
  inspectHadPrevious INTEGER NOT NULL DEFAULT 0,
  inspectHadArrival INTEGER NOT NULL DEFAULT 0,
  inspectDoneCheckout INTEGER NOT NULL DEFAULT 0,
  inspectDoneStay INTEGER NOT NULL DEFAULT 0,
  inspectDonePrevious INTEGER NOT NULL DEFAULT 0,
  inspectDoneArrival INTEGER NOT NULL DEFAULT 0,
  inspectTimedCheckout INTEGER NOT NULL DEFAULT 0,
  inspectTimedStay INTEGER NOT NULL DEFAULT 0,
  inspectTimedPrevious INTEGER NOT NULL DEFAULT 0,
  inspectTimedArrival INTEGER NOT NULL DEFAULT 0,
  inspectSecondsCheckout INTEGER NOT NULL DEFAULT 0,
  inspectSecondsStay INTEGER NOT NULL DEFAULT 0,
  inspectSecondsPrevious INTEGER NOT NULL DEFAULT 0,
  inspectSecondsArrival INTEGER NOT NULL DEFAULT 0,
  cleanToDo INTEGER NOT NULL DEFAULT 0,
  cleanLeftAlone INTEGER NOT NULL DEFAULT 0,
  cleanSentBack INTEGER NOT NULL DEFAULT 0,
  cleanGaps INTEGER NOT NULL DEFAULT 0,
  cleanGapSeconds INTEGER NOT NULL DEFAULT 0,
  cleanWaits INTEGER NOT NULL DEFAULT 0,
  cleanWaitSeconds INTEGER NOT NULL DEFAULT 0,
  cleanWorkers INTEGER NOT NULL DEFAULT 0,
  cleanHolders INTEGER NOT NULL DEFAULT 0,
  inspectToDo INTEGER NOT NULL DEFAULT 0,
  inspectLeftAlone INTEGER NOT NULL DEFAULT 0,
  inspectSentBack INTEGER NOT NULL DEFAULT 0,
  inspectGaps INTEGER NOT NULL DEFAULT 0,
  inspectGapSeconds INTEGER NOT NULL DEFAULT 0,
  inspectWaits INTEGER NOT NULL DEFAULT 0,
  inspectWaitSeconds INTEGER NOT NULL DEFAULT 0,
  inspectWorkers INTEGER NOT NULL DEFAULT 0,
  inspectHolders INTEGER NOT NULL DEFAULT 0,
  accuracy0 INTEGER NOT NULL DEFAULT 0,
  accuracy10 INTEGER NOT NULL DEFAULT 0,
  accuracy20 INTEGER NOT NULL DEFAULT 0,
  accuracy30 INTEGER NOT NULL DEFAULT 0,
  accuracy40 INTEGER NOT NULL DEFAULT 0,
  accuracy50 INTEGER NOT NULL DEFAULT 0,
  accuracy60 INTEGER NOT NULL DEFAULT 0,
  accuracy70 INTEGER NOT NULL DEFAULT 0,
  accuracy80 INTEGER NOT NULL DEFAULT 0,
  accuracy90 INTEGER NOT NULL DEFAULT 0,
  accuracy100 INTEGER NOT NULL DEFAULT 0,
  turns INTEGER NOT NULL DEFAULT 0,
  turnSeconds INTEGER NOT NULL DEFAULT 0,
  creditsHad REAL NOT NULL DEFAULT 0,
  creditsDone REAL NOT NULL DEFAULT 0,
  creditsCheckout REAL NOT NULL DEFAULT 0,
  creditsStay REAL NOT NULL DEFAULT 0,
  creditsLeftAlone REAL NOT NULL DEFAULT 0,
  PRIMARY KEY (quorlID, userID, day)
) STRICT, WITHOUT ROWID;

CREATE TABLE workTimes (
  ID INTEGER PRIMARY KEY AUTOINCREMENT,
  userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  type TEXT NOT NULL CHECK (type IN ('work', 'pause')),
  startTime INTEGER NOT NULL,
  endTime INTEGER
  , isForgotten INTEGER NOT NULL DEFAULT 0
) STRICT;

CREATE INDEX runningTimes ON workTimes (userID) WHERE endTime IS NULL;

CREATE INDEX timesOfPerson ON workTimes (userID, startTime);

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
  , beforeNight TEXT, dirtyAgain INTEGER
) STRICT;

CREATE UNIQUE INDEX unitsOfQuorl ON workUnits (quorlID, type, objID);

CREATE INDEX unitsOfSection ON workUnits (sectionID);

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
  , planned INTEGER
) STRICT;

CREATE INDEX openWorks ON works (flavour, status) WHERE flavour = 'ppm';

CREATE TRIGGER workOfPastChanged AFTER UPDATE ON works WHEN OLD.flavour = 'housekeeping'
BEGIN
  UPDATE quorlDays SET checkins = NULL
  WHERE quorlID = OLD.quorlID AND day IN (OLD.day, NEW.day) AND checkins IS NOT NULL;
END;

CREATE TRIGGER workOfPastDeleted AFTER DELETE ON works WHEN OLD.flavour = 'housekeeping'
BEGIN
  UPDATE quorlDays SET checkins = NULL WHERE quorlID = OLD.quorlID AND day = OLD.day AND checkins IS NOT NULL;
END;

CREATE INDEX worksAfter ON works (previousID);

CREATE INDEX worksInRoom ON works (unitID, day);

CREATE UNIQUE INDEX worksOfDay ON works (quorlID, flavour, day, routineID, unitID, roomTypeID);

CREATE INDEX worksOfPerson ON works (userID, day);
