/**
 * A task or series is a row in `tasks`, each of its occurrences a row in `taskDays`. State, recipients and history
 * belong to the occurrence. The content is in `taskVersions`: the occurrences of a series share a version until one of
 * them is edited.
 */
export const tasksSchema = `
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

  CREATE INDEX versionsOfPool ON taskVersions (customFieldPoolID) WHERE customFieldPoolID IS NOT NULL;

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
  ) STRICT;
  CREATE INDEX tasksOfVersion ON tasks (versionID);
  CREATE INDEX ticketsOfTasks ON tasks (quorlID, list, ticket);
  CREATE INDEX tasksOfTicket ON tasks (ticket) WHERE ticket IS NOT NULL;
  CREATE INDEX seriesToGrow ON tasks (nextDay) WHERE nextDay IS NOT NULL;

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
    place INTEGER NOT NULL GENERATED ALWAYS AS (coalesce(locationID, 0)) STORED,
    UNIQUE (taskID, dayID)
  ) STRICT;
  -- One index for each sort order, so that lists read only the rows that they show.
  CREATE INDEX daysByDeadline ON taskDays (quorlID, list, isDone, deadline);
  CREATE INDEX daysByRank ON taskDays (quorlID, list, isDone, rank, createTime);
  CREATE INDEX daysByCreation ON taskDays (quorlID, list, isDone, createTime);
  CREATE INDEX daysByLocation ON taskDays (quorlID, list, isDone, place, createTime);
  CREATE INDEX daysByState ON taskDays (quorlID, list, isDone, stateTime);
  CREATE INDEX parkedDays ON taskDays (secondaryState) WHERE secondaryState != '';
  CREATE INDEX walksAndInspections ON taskDays (type, isDone, deadline) WHERE type IN ('WALK', 'INSPECTION');
  CREATE INDEX daysOfCreater ON taskDays (createrID, isDone);
  CREATE INDEX daysOfVersion ON taskDays (versionID);

  CREATE TABLE taskRecipients (
    eventID INTEGER NOT NULL REFERENCES taskDays ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    state TEXT NOT NULL,
    since INTEGER NOT NULL,
    PRIMARY KEY (eventID, userID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX daysOfRecipient ON taskRecipients (userID, state);
  CREATE INDEX observedEntries ON entryReaders (userID, kind) WHERE isObserver = 1;

  -- Users who can assign a task in the state "inDispatch".
  CREATE TABLE taskDispatchers (
    eventID INTEGER NOT NULL REFERENCES taskDays ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    PRIMARY KEY (eventID, userID)
  ) STRICT, WITHOUT ROWID;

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

  -- Versions are deleted with the last row that uses them.
  CREATE TRIGGER taskDayDeleted AFTER DELETE ON taskDays
  BEGIN
    DELETE FROM taskVersions WHERE ID = OLD.versionID
      AND NOT EXISTS (SELECT 1 FROM taskDays WHERE versionID = OLD.versionID)
      AND NOT EXISTS (SELECT 1 FROM tasks WHERE versionID = OLD.versionID);
  END;
  CREATE TRIGGER taskDeleted AFTER DELETE ON tasks
  BEGIN
    DELETE FROM taskVersions WHERE ID = OLD.versionID
      AND NOT EXISTS (SELECT 1 FROM taskDays WHERE versionID = OLD.versionID);
  END;

  CREATE TABLE taskEdits (
    taskID INTEGER NOT NULL REFERENCES tasks ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX editsOfTask ON taskEdits (taskID);

  -- Notifications for a certain time, such as the deadline, in case the task is still open then.
  CREATE TABLE taskAlarms (
    eventID INTEGER NOT NULL REFERENCES taskDays ON DELETE CASCADE,
    type TEXT NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY (eventID, type)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX nextAlarms ON taskAlarms (time);
`

/** Custom fields that administrators add to the entries of a type. */
export const customFieldsSchema = `
  -- Named sets of custom fields. An entry with such a type has its fields.
  CREATE TABLE dataTypes (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    module TEXT NOT NULL, -- repair or asset
    name TEXT NOT NULL
  ) STRICT;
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

  CREATE TABLE customFieldPools (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE
  ) STRICT;
  CREATE TABLE customFieldValues (
    poolID INTEGER NOT NULL REFERENCES customFieldPools ON DELETE CASCADE,
    customFieldID INTEGER NOT NULL REFERENCES customFields ON DELETE CASCADE,
    value TEXT NOT NULL, -- JSON: the value as in requests and responses
    PRIMARY KEY (poolID, customFieldID)
  ) STRICT, WITHOUT ROWID;
`

const isOfTemplate = "kind = 'task' AND dayID != 0 AND entryID IN (SELECT ID FROM tasks WHERE isTemplate = 1)"

/** Corrects data that earlier versions stored incorrectly. */
export const repairTaskData = `
  -- Templates of repeating tasks had occurrences, and users were reminded of them.
  ${['attachmentPools', 'commentThreads', 'entryReaders', 'notifications', 'activities', 'memorized']
    .map(table => `DELETE FROM ${table} WHERE ${isOfTemplate};`)
    .join('\n  ')}
  DELETE FROM taskDays WHERE list = 'template' AND dayID != 0;
  DELETE FROM taskAlarms WHERE eventID IN (SELECT eventID FROM taskDays WHERE list = 'template');
  UPDATE tasks SET nextDay = NULL WHERE isTemplate = 1;

  -- Private results were shown to everybody in the activity stream. The text of these actions is only the result.
  CREATE TEMP TABLE privateDays (taskID, dayID, createrID, PRIMARY KEY (taskID, dayID));
  INSERT INTO privateDays
    SELECT taskID, dayID, taskDays.createrID FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID
    WHERE options ->> 'privateResult' = 1;
  UPDATE activities SET text = '' WHERE kind = 'task' AND text != ''
    AND action IN ('process', 'do', 'finish', 'regress', 'reopen', 'cancel')
    AND (entryID, dayID) IN (SELECT taskID, dayID FROM privateDays);
  UPDATE notifications SET text = '' WHERE kind = 'task' AND text != ''
    AND action IN ('process', 'do', 'finish', 'regress', 'reopen', 'cancel')
    AND (entryID, dayID) IN (SELECT taskID, dayID FROM privateDays WHERE createrID != notifications.userID);
  DROP TABLE privateDays;

  -- Files of a result were stored with those of the task. A user who neither created nor edited the task can only have added them to a result.
  CREATE TEMP TABLE resultFiles AS
    SELECT attachments.ID AS fileID, entryID, attachmentPools.dayID, (
        SELECT min(ID) FROM taskHistory WHERE taskHistory.eventID = taskDays.eventID
          AND taskHistory.createrID = attachments.createrID AND taskHistory.createTime >= attachments.createTime
      ) AS stepID
    FROM attachments JOIN attachmentPools ON attachmentPools.ID = poolID
      JOIN taskDays ON taskID = entryID AND taskDays.dayID = attachmentPools.dayID
    WHERE kind = 'task' AND part = '' AND link IS NULL AND item IS NULL AND attachments.createrID != taskDays.createrID
      AND NOT EXISTS (SELECT 1 FROM taskEdits WHERE taskID = entryID AND userID = attachments.createrID)
      AND NOT EXISTS (SELECT 1 FROM activities WHERE activities.kind = 'task' AND activities.action = 'add'
        AND activities.entryID = attachmentPools.entryID AND activities.userID = attachments.createrID);
  INSERT OR IGNORE INTO attachmentPools (kind, entryID, dayID, part)
    SELECT DISTINCT 'task', entryID, dayID, 'result/' || stepID FROM resultFiles WHERE stepID IS NOT NULL;
  UPDATE attachments SET poolID = attachmentPools.ID
    FROM resultFiles JOIN attachmentPools ON kind = 'task' AND part = 'result/' || stepID
      AND attachmentPools.entryID = resultFiles.entryID AND attachmentPools.dayID = resultFiles.dayID
    WHERE attachments.ID = fileID;
  DROP TABLE resultFiles;
`

export const addDayInMonth = `
  ALTER TABLE tasks ADD COLUMN dayInMonth INTEGER; -- day of the month, if the month of firstDay is too short for it
`

/** Index for finding the tasks that were created from a template. */
export const indexTemplates = `
  CREATE INDEX versionsOfTemplate ON taskVersions (options ->> 'templateID') WHERE options ->> 'templateID' IS NOT NULL;
`

export const deleteRemovedRecipients = `
  -- Users who were removed from a task could still read it. Those who declined it still can.
  DELETE FROM taskRecipients WHERE state = 'inactive' AND NOT EXISTS (
    SELECT 1 FROM taskHistory WHERE taskHistory.eventID = taskRecipients.eventID AND action = 'cancel'
      AND coalesce(taskHistory.userID, taskRecipients.userID) = taskRecipients.userID);
`

export const addPlannedDates = `
  ALTER TABLE taskDays ADD COLUMN planned INTEGER NOT NULL DEFAULT 0; -- planned date of the occurrence, as days since 1970
  UPDATE taskDays SET planned =
    coalesce(unixepoch(format('%s-%s-%s', substr(dayID, 1, 4), substr(dayID, 5, 2), substr(dayID, 7, 2))), deadline) / 86400;
  UPDATE tasks SET firstDay = 0 WHERE firstDay IS NULL;
  UPDATE attachmentPools SET dayID = -1 WHERE kind = 'task' AND part = 'series'; -- 0 is also the dayID of some repairs
  ALTER TABLE appointmentDays DROP COLUMN date; -- "begins" contains it
`

/** Covering indexes for the analytics: metrics are counted without reading the table. */
export const indexTaskMetrics = `
  CREATE INDEX daysThatCameUp ON taskDays (quorlID, list, createTime, taskID, isDone, stateTime);
  CREATE INDEX daysThatWereDone ON taskDays (quorlID, list, stateTime, taskID, createTime, planned) WHERE isDone = 1;
  CREATE INDEX seriesOfQuorl ON tasks (quorlID, list, includeInAnalytics) WHERE repeatType != 'noRepeat';
`

/** Marks open tasks when a group or membership changes, since this can change their recipients. */
export const addRegroupedDays = `
  -- Open occurrences whose recipients have to be updated.
  CREATE TABLE regroupedDays (eventID INTEGER PRIMARY KEY REFERENCES taskDays ON DELETE CASCADE) STRICT;
  INSERT INTO regroupedDays SELECT eventID FROM taskDays WHERE isDone = 0 AND list != 'template';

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
  CREATE TRIGGER colleagueChanged AFTER UPDATE OF isActivated, states ON memberships
    WHEN OLD.isActivated != NEW.isActivated OR OLD.states != NEW.states
  BEGIN
    INSERT OR IGNORE INTO regroupedDays SELECT eventID FROM taskDays
      WHERE quorlID = NEW.quorlID AND isDone = 0 AND list != 'template';
  END;
`

/** Deletes deadline notifications of completed tasks, and of all but the latest occurrence of a series. */
export const deleteOldDeadlineNotifications = `
  DELETE FROM notifications WHERE kind = 'task' AND action IN ('deadline', 'escalation') AND (
    EXISTS (SELECT 1 FROM taskDays WHERE taskID = entryID AND taskDays.dayID = notifications.dayID AND isDone = 1)
    OR EXISTS (SELECT 1 FROM notifications AS later WHERE later.kind = 'task' AND later.entryID = notifications.entryID
      AND later.dayID > notifications.dayID AND later.userID = notifications.userID
      AND later.action IN ('deadline', 'escalation')));
  INSERT INTO notificationChanges (userID, lastChange) SELECT ID, 1 FROM users WHERE true
    ON CONFLICT DO UPDATE SET lastChange = lastChange + 1;
  CREATE INDEX dueSoon ON notifications (entryID) WHERE action = 'deadline' AND isOpen = 1;
`

/** Resumes completed repairs, which had stayed on hold if nobody resumed them before. */
export const resumeCompletedRepairs =
  "UPDATE taskDays SET secondaryState = '', parkingReason = '' WHERE isDone = 1 AND secondaryState != ''"
/** Stores when an alarm was sent. If the server clock was ahead then, it has to be sent again. */
export const addAlarmSentTime = `
  ALTER TABLE taskAlarms ADD COLUMN rang INTEGER; -- when the notification was sent
  DROP INDEX nextAlarms;
  CREATE INDEX nextAlarms ON taskAlarms (rang, time);
`

/**
 * Calculates the recipients of all open tasks again: users who had created a task for their own group were stored as if
 * they had accepted it.
 */
export const recalculateRecipients = `
  INSERT OR IGNORE INTO regroupedDays SELECT eventID FROM taskDays WHERE isDone = 0 AND list != 'template';
`

/** Indexes the entries that have tags, so that forms can quickly suggest the tags in use. */
export const indexTags = `
  CREATE INDEX taggedTasks ON taskVersions (ID) WHERE options ->> 'tags' != '[]';
  CREATE INDEX taggedAppointments ON appointmentVersions (ID) WHERE options ->> 'tags' != '[]';
`

/** Stores the previous repeat rules of a series, so that each occurrence can show the one that applied to it. */
export const addFormerRules = `
  ALTER TABLE tasks ADD COLUMN formerRules TEXT NOT NULL DEFAULT '[]'; -- JSON: previous repeat rules, each with its last day
  ALTER TABLE appointments ADD COLUMN formerRules TEXT NOT NULL DEFAULT '[]'; -- as in tasks
  -- Checklist answers weren't deleted with their occurrence, and reappeared in a new one on the same date.
  DELETE FROM questResponses WHERE kind = 'task' AND NOT EXISTS (
    SELECT 1 FROM taskDays WHERE taskID = entryID AND taskDays.dayID = questResponses.dayID);
`

/**
 * Users who left a hotel or were locked out of a list. They stay here until others are notified of the tasks that they
 * leave open.
 */
export const addLeavers = `
  CREATE TABLE leavers (
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    PRIMARY KEY (userID, quorlID)
  ) STRICT, WITHOUT ROWID;
  CREATE TRIGGER colleagueLeft AFTER UPDATE OF isActivated, states ON memberships
    WHEN OLD.isActivated != '0' AND (NEW.isActivated = '0' OR OLD.states != NEW.states)
  BEGIN
    INSERT OR IGNORE INTO leavers VALUES (NEW.userID, NEW.quorlID);
  END;
`

/** Stores the last step of each recipient, which had to be derived from the history before. */
export const addRecipientSteps = `
  -- The action in taskHistory that led to the recipient's state; NULL if there was none since the assignment.
  ALTER TABLE taskRecipients ADD COLUMN stepID INTEGER;
  UPDATE taskRecipients SET stepID = (
    SELECT max(ID) FROM taskHistory
    WHERE taskHistory.eventID = taskRecipients.eventID AND createTime = since
      AND coalesce(taskHistory.userID, taskRecipients.userID) = taskRecipients.userID
      AND action NOT IN ('dispatch', 'park', 'unpark'));
`

/**
 * A user who is reactivated, for example for another season, keeps only the latest due occurrence of a series, as a new
 * user would.
 */
export const limitTasksOfReturningUsers = `
  CREATE TRIGGER colleagueIsBack AFTER UPDATE OF isActivated ON memberships
    WHEN OLD.isActivated = '0' AND NEW.isActivated != '0'
  BEGIN
    DELETE FROM taskRecipients WHERE userID = NEW.userID AND stepID IS NULL AND eventID IN (
      SELECT eventID FROM taskDays AS day
      WHERE quorlID = NEW.quorlID AND isDone = 0 AND deadline BETWEEN 1 AND unixepoch() AND EXISTS (
        SELECT 1 FROM taskDays AS later
        WHERE taskID = day.taskID AND dayID > day.dayID AND deadline BETWEEN day.deadline + 1 AND unixepoch()));
  END;
`

/** Stores custom field values as folded text, since folding them during a search was slow. */
export const addFoldedFieldValues = `
  ALTER TABLE customFieldValues ADD COLUMN words TEXT; -- text or number, normalised by folded() for the search
  UPDATE customFieldValues SET words = folded(CAST(coalesce(value ->> 'stringValue', value ->> 'numberValue') AS TEXT));
  CREATE TRIGGER fieldWritten AFTER INSERT ON customFieldValues BEGIN
    UPDATE customFieldValues SET words = folded(CAST(coalesce(value ->> 'stringValue', value ->> 'numberValue') AS TEXT))
    WHERE poolID = NEW.poolID AND customFieldID = NEW.customFieldID;
  END;
`

/** Stores for which occurrences of a series an edit was made, so that the history of the others doesn't show it. */
export const addDatesOfEdits = `
  ALTER TABLE taskEdits ADD COLUMN firstDay INTEGER; -- for series: first occurrence with this edit, as in "planned"
  ALTER TABLE taskEdits ADD COLUMN lastDay INTEGER;
  -- Nearly all edits apply to future occurrences.
  UPDATE taskEdits SET firstDay = createTime / 86400
    WHERE taskID IN (SELECT ID FROM tasks WHERE repeatType != 'noRepeat');
  -- For the others, the occurrence is in the activity stream.
  UPDATE taskEdits SET firstDay = planned
    FROM activities JOIN taskDays ON taskID = entryID AND taskDays.dayID = activities.dayID
    WHERE kind = 'task' AND entryID = taskEdits.taskID AND action = 'edit' AND activities.userID = taskEdits.userID
      AND timestamp BETWEEN taskEdits.createTime AND taskEdits.createTime + 1 AND planned < firstDay;
`
