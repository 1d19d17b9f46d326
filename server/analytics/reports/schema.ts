/** Scheduled reports and their runs. */
export const reportsTables = `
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
  ) STRICT;
  CREATE INDEX schedulesToCome ON reportSchedules (nextTime) WHERE reportStatus = 'active';
  CREATE INDEX schedulesOfQuorl ON reportSchedules (quorlID);

  -- Runs are stored before the report is generated: even if the server is killed, each run happens once.
  CREATE TABLE reportRuns (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    scheduleID INTEGER NOT NULL REFERENCES reportSchedules ON DELETE CASCADE,
    day INTEGER NOT NULL, -- due date, as days since 1970
    time INTEGER NOT NULL,
    state TEXT NOT NULL DEFAULT 'due' CHECK (state IN ('due', 'made', 'sent', 'done', 'failed')),
    fileTitle TEXT,
    quorlIDs TEXT NOT NULL DEFAULT '[]', -- JSON: hotels in the report
    failure TEXT,
    UNIQUE (scheduleID, day)
  ) STRICT;
  CREATE INDEX unfinishedRuns ON reportRuns (state) WHERE state IN ('due', 'made', 'sent');
`

/** Stores which hotels a report covers and had to leave out, so that it can name those. */
export const addHotelsOfReports = `
  ALTER TABLE reportSchedules ADD COLUMN quorlIDs TEXT NOT NULL DEFAULT '[]'; -- JSON: hotels of the last run, including those that were left out
  ALTER TABLE reportRuns ADD COLUMN leftOut TEXT NOT NULL DEFAULT '[]'; -- JSON: hotels that its creator may no longer see
`

/** Stores the settings of each run, so that changing a schedule gives nobody access to older documents. */
export const copySettingsToRuns = `
  ALTER TABLE reportRuns ADD COLUMN quorlID INTEGER;
  ALTER TABLE reportRuns ADD COLUMN createrID INTEGER;
  ALTER TABLE reportRuns ADD COLUMN reportType TEXT;
  ALTER TABLE reportRuns ADD COLUMN meta TEXT; -- JSON
  UPDATE reportRuns SET (quorlID, createrID, reportType, meta) =
    (SELECT quorlID, createrID, reportType, meta FROM reportSchedules WHERE ID = scheduleID);
`

export const addMailedTo = `
  ALTER TABLE reportRuns ADD COLUMN mailedTo TEXT NOT NULL DEFAULT '[]'; -- JSON: recipients whose email was added to the outbox
`

/**
 * Stores runs by day and time, not only by day, so that a report that is moved to a later time on the same day runs
 * again.
 */
export const makeRunsUniqueByTime = `
  CREATE TABLE newRuns (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    scheduleID INTEGER NOT NULL REFERENCES reportSchedules ON DELETE CASCADE,
    day INTEGER NOT NULL, -- due date, as days since 1970
    time INTEGER NOT NULL,
    state TEXT NOT NULL DEFAULT 'due' CHECK (state IN ('due', 'made', 'done', 'failed')),
    fileTitle TEXT,
    quorlIDs TEXT NOT NULL DEFAULT '[]', -- JSON: hotels in the report
    failure TEXT,
    UNIQUE (scheduleID, time)
  ) STRICT;
  INSERT INTO newRuns SELECT reportRuns.ID, scheduleID, day, reportRuns.time, state, fileTitle, json_array(quorlID), failure
  FROM reportRuns JOIN reportSchedules ON reportSchedules.ID = scheduleID;
  DROP TABLE reportRuns;
  ALTER TABLE newRuns RENAME TO reportRuns;
  CREATE INDEX unfinishedRuns ON reportRuns (state) WHERE state IN ('due', 'made');
`
