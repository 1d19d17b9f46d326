import { searchTriggers } from '../../search/searchTriggers.ts'

/**
 * An appointment or series is a row in `appointments`, each of its occurrences a row in `appointmentDays`. Requests
 * identify them like tasks, so no appointment has the ID of a task. The content is in `appointmentVersions`: the
 * occurrences of a series share a version until one of them is edited.
 */
export const calendarSchema = `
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

  -- Subscribers of a calendar. A row without a user and a group stands for everybody in the hotel.
  CREATE TABLE calendarMembers (
    calendarID INTEGER NOT NULL REFERENCES calendars ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    isEditor INTEGER NOT NULL DEFAULT 0, -- may edit all its appointments
    CHECK (userID IS NULL OR groupID IS NULL)
  ) STRICT;
  CREATE INDEX membersOfCalendar ON calendarMembers (calendarID);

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
  CREATE INDEX versionsOfAppointment ON appointmentVersions (taskID);
  CREATE INDEX appointmentsOfTemplate ON appointmentVersions (options ->> 'templateID')
    WHERE options ->> 'templateID' IS NOT NULL;

  -- Invited users and observers. A row without a user and a group stands for everybody in the hotel.
  CREATE TABLE appointmentPeople (
    versionID INTEGER NOT NULL REFERENCES appointmentVersions ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    isObserver INTEGER NOT NULL,
    CHECK (userID IS NULL OR groupID IS NULL)
  ) STRICT;
  CREATE INDEX peopleOfAppointment ON appointmentPeople (versionID);

  -- Reminders, in minutes before the start.
  CREATE TABLE appointmentReminders (
    versionID INTEGER NOT NULL REFERENCES appointmentVersions ON DELETE CASCADE,
    role TEXT NOT NULL,
    minutes INTEGER NOT NULL,
    PRIMARY KEY (minutes, versionID, role)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX remindersOfVersion ON appointmentReminders (versionID);
  -- All reminders up to this time have been sent.
  CREATE TABLE remindedUntil (time INTEGER NOT NULL) STRICT;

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
  ) STRICT;
  CREATE INDEX appointmentsOfVersion ON appointments (versionID);
  CREATE INDEX appointmentsToGrow ON appointments (nextDay) WHERE nextDay IS NOT NULL;

  CREATE TABLE appointmentDays (
    eventID INTEGER PRIMARY KEY,
    taskID INTEGER NOT NULL REFERENCES appointments ON DELETE CASCADE,
    dayID INTEGER NOT NULL, -- originally planned date as YYYYMMDD; 0 for templates
    versionID INTEGER NOT NULL REFERENCES appointmentVersions,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    isTemplate INTEGER NOT NULL,
    planned INTEGER NOT NULL, -- planned date of the occurrence, as days since 1970
    date INTEGER NOT NULL, -- start date, as days since 1970
    startTime INTEGER NOT NULL,
    endTime INTEGER NOT NULL,
    begins INTEGER NOT NULL, -- start in the time zone of the hotel; startTime of all-day appointments is in UTC
    isLong INTEGER NOT NULL GENERATED ALWAYS AS (endTime - startTime > 604800) STORED,
    UNIQUE (taskID, dayID)
  ) STRICT;
  CREATE INDEX appointmentsByTime ON appointmentDays (quorlID, isLong, startTime) WHERE isTemplate = 0;
  CREATE INDEX appointmentsByMoment ON appointmentDays (begins) WHERE isTemplate = 0;
  CREATE INDEX daysOfAppointmentVersion ON appointmentDays (versionID);

  CREATE TABLE appointmentAnswers (
    eventID INTEGER NOT NULL REFERENCES appointmentDays ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    state TEXT NOT NULL,
    since INTEGER NOT NULL,
    PRIMARY KEY (eventID, userID)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE appointmentEdits (
    taskID INTEGER NOT NULL REFERENCES appointments ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX editsOfAppointment ON appointmentEdits (taskID);

  -- Versions are deleted with the last row that uses them, and their files with them.
  ${['appointmentDays', 'appointments']
    .flatMap(table => [
      `${table}Left AFTER DELETE ON ${table}`,
      `${table}Changed AFTER UPDATE OF versionID ON ${table}`,
    ])
    .map(
      trigger => `CREATE TRIGGER ${trigger}
  BEGIN
    DELETE FROM appointmentVersions WHERE ID = OLD.versionID
      AND NOT EXISTS (SELECT 1 FROM appointmentDays WHERE versionID = OLD.versionID)
      AND NOT EXISTS (SELECT 1 FROM appointments WHERE versionID = OLD.versionID);
  END;`,
    )
    .join('\n  ')}
  CREATE TRIGGER appointmentVersionDeleted AFTER DELETE ON appointmentVersions
  BEGIN
    DELETE FROM attachmentPools WHERE kind = 'calendarVersion' AND entryID = OLD.ID;
  END;

  ${searchTriggers('appointments', 'isDraft', row => `VALUES ('calendar', ${row}.ID)`)}
  ${searchTriggers('appointmentDays', 'versionID', row => `VALUES ('calendar', ${row}.taskID)`)}
  ${searchTriggers(
    'appointmentVersions',
    'title, text, locationID, locExtra, options',
    row => `VALUES ('calendar', ${row}.taskID)`,
    ['change'],
  )}
  CREATE TRIGGER placeOfAppointmentForSearch AFTER UPDATE OF name, parentID ON treeNodes
  BEGIN
    INSERT OR IGNORE INTO searchChanges (kind, entryID)
      SELECT 'calendar', taskID FROM appointmentVersions
      WHERE locationID IN (SELECT ID FROM nodesBelow WHERE topID = NEW.ID);
  END;

  -- Existing hotels get one calendar for everybody.
  INSERT INTO calendars (quorlID, name, color)
    SELECT ID, name, '#' || mainColor FROM quorls WHERE products LIKE '%"calendar2"%';
  INSERT INTO calendarMembers (calendarID) SELECT ID FROM calendars;
`

/** Keeps the list of invited users after an appointment has ended, since groups change. */
export const addIsKept = `
  ALTER TABLE appointmentDays ADD isKept INTEGER NOT NULL DEFAULT 0; -- whether it has ended, and appointmentAnswers has a row for each invited user
`

/** Index for a scheduled job that resolves the reminders of ended appointments every minute. */
export const indexStartReminders = `
  CREATE INDEX beginningSoon ON notifications (entryID) WHERE action = 'start' AND isOpen = 1;
`
