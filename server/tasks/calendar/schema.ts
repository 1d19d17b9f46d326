import { followedBySearch } from '../../search/followedBySearch.ts'

/**
 * An appointment or series is a row in `appointments`, each of its occurrences a row in `appointmentDays`. Requests
 * identify them like tasks, so no appointment has the ID of a task. The content is in `appointmentVersions`: the
 * occurrences of a series share a version until one of them is edited.
 */
export const calendarSchema = `
  CREATE TABLE calendars (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE CASCADE, -- whose own it is; those of the house have nobody
    name TEXT NOT NULL, -- that of a person's own is hers
    color TEXT NOT NULL, -- as CSS writes it
    isActive INTEGER NOT NULL DEFAULT 1,
    isOpen INTEGER NOT NULL DEFAULT 1, -- whoever subscribes to it may add appointments
    UNIQUE (quorlID, userID)
  ) STRICT;

  -- Who subscribes to a calendar. Without a person and a group it is everybody of the house.
  CREATE TABLE calendarMembers (
    calendarID INTEGER NOT NULL REFERENCES calendars ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    isEditor INTEGER NOT NULL DEFAULT 0, -- looks after all its appointments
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
    isPublic INTEGER NOT NULL, -- for all who subscribe to the calendar
    isAllDay INTEGER NOT NULL,
    -- By the clocks of the hotel, in seconds since midnight; it ends so many days after it begins.
    startSeconds INTEGER NOT NULL,
    endSeconds INTEGER NOT NULL,
    laterDays INTEGER NOT NULL,
    options TEXT NOT NULL -- JSON: all that no list is filtered by
  ) STRICT;
  CREATE INDEX versionsOfAppointment ON appointmentVersions (taskID);
  CREATE INDEX appointmentsOfTemplate ON appointmentVersions (options ->> 'templateID')
    WHERE options ->> 'templateID' IS NOT NULL;

  -- Who is invited, and who follows it. Without a person and a group it is everybody of the house.
  CREATE TABLE appointmentPeople (
    versionID INTEGER NOT NULL REFERENCES appointmentVersions ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    isObserver INTEGER NOT NULL,
    CHECK (userID IS NULL OR groupID IS NULL)
  ) STRICT;
  CREATE INDEX peopleOfAppointment ON appointmentPeople (versionID);

  -- When people are reminded, in minutes before it begins.
  CREATE TABLE appointmentReminders (
    versionID INTEGER NOT NULL REFERENCES appointmentVersions ON DELETE CASCADE,
    role TEXT NOT NULL,
    minutes INTEGER NOT NULL,
    PRIMARY KEY (minutes, versionID, role)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX remindersOfVersion ON appointmentReminders (versionID);
  -- Up to when all reminders have been sent.
  CREATE TABLE remindedUntil (time INTEGER NOT NULL) STRICT;

  CREATE TABLE appointments (
    ID INTEGER PRIMARY KEY,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    versionID INTEGER NOT NULL REFERENCES appointmentVersions, -- for the days to come
    isTemplate INTEGER NOT NULL DEFAULT 0, -- holds the content of a template or draft
    isDraft INTEGER NOT NULL DEFAULT 0,
    repeatType TEXT NOT NULL DEFAULT 'noRepeat',
    rate INTEGER NOT NULL DEFAULT 1,
    dayOfWeek TEXT NOT NULL DEFAULT '[]', -- JSON: Monday is 1
    firstDay INTEGER NOT NULL, -- days since 1970, where the hotel is
    lastDay INTEGER,
    dayInMonth INTEGER, -- the one that is meant, where the month of firstDay is too short
    nextDay INTEGER -- the first one that is not stored yet
  ) STRICT;
  CREATE INDEX appointmentsOfVersion ON appointments (versionID);
  CREATE INDEX appointmentsToGrow ON appointments (nextDay) WHERE nextDay IS NOT NULL;

  CREATE TABLE appointmentDays (
    eventID INTEGER PRIMARY KEY,
    taskID INTEGER NOT NULL REFERENCES appointments ON DELETE CASCADE,
    dayID INTEGER NOT NULL, -- the date it was first planned for; 0 for templates
    versionID INTEGER NOT NULL REFERENCES appointmentVersions,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    isTemplate INTEGER NOT NULL,
    planned INTEGER NOT NULL, -- the day for which the series has it
    date INTEGER NOT NULL, -- the day on which it begins
    startTime INTEGER NOT NULL,
    endTime INTEGER NOT NULL,
    begins INTEGER NOT NULL, -- the moment in the hotel, also of what lasts all day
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

  -- A version goes with the last that needs it, and takes its files along.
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

  ${followedBySearch('appointments', 'isDraft', row => `VALUES ('calendar', ${row}.ID)`)}
  ${followedBySearch('appointmentDays', 'versionID', row => `VALUES ('calendar', ${row}.taskID)`)}
  ${followedBySearch(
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

  -- Houses that were there before have one calendar for all.
  INSERT INTO calendars (quorlID, name, color)
    SELECT ID, name, '#' || mainColor FROM quorls WHERE products LIKE '%"calendar2"%';
  INSERT INTO calendarMembers (calendarID) SELECT ID FROM calendars;
`

/** Keeps the list of invited users after an appointment has ended, since groups change. */
export const guestsOfThePast = `
  ALTER TABLE appointmentDays ADD isKept INTEGER NOT NULL DEFAULT 0; -- it has ended: all who were invited have an answer
`

/** For a job that runs every minute and resolves the reminders of appointments that have ended. */
export const reminderOfStart = `
  CREATE INDEX beginningSoon ON notifications (entryID) WHERE action = 'start' AND isOpen = 1;
`
