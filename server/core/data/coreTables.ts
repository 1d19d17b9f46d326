/**
 * Tables for hotels, users, groups and sessions, which all other tables refer to. Columns have the names of the API's
 * fields.
 */
export const coreTables = `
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
  ) STRICT;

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
  ) STRICT;

  CREATE TABLE memberships (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    isActivated TEXT NOT NULL DEFAULT '1',
    managedBy TEXT NOT NULL DEFAULT '', -- comma-separated user IDs
    states TEXT NOT NULL DEFAULT '', -- comma-separated words
    PRIMARY KEY (quorlID, userID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX membershipsOfUser ON memberships (userID);

  CREATE TABLE groups (
    ID INTEGER PRIMARY KEY,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    name TEXT NOT NULL,
    isPublic INTEGER NOT NULL DEFAULT 1,
    meta TEXT NOT NULL DEFAULT '{}' -- JSON
  ) STRICT;
  CREATE INDEX groupsOfQuorl ON groups (quorlID);

  CREATE TABLE groupMembers (
    groupID INTEGER NOT NULL REFERENCES groups ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    PRIMARY KEY (groupID, userID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX groupsOfUser ON groupMembers (userID);

  CREATE TABLE sessions (
    hash TEXT PRIMARY KEY, -- hashed session ID, which only the device knows
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    deviceID TEXT NOT NULL,
    appOS TEXT NOT NULL,
    webAppVersion TEXT NOT NULL,
    lastUse INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX sessionsOfUser ON sessions (userID);

  CREATE TABLE staleNames (
    session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,
    name TEXT NOT NULL,
    PRIMARY KEY (session, name)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE tickets (
    hash TEXT PRIMARY KEY,
    purpose TEXT NOT NULL,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    createTime INTEGER NOT NULL,
    expires INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX ticketsOfUser ON tickets (userID);

  CREATE TABLE devices (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    deviceID TEXT NOT NULL,
    state TEXT NOT NULL CHECK (state IN ('requested', 'denied', 'approved')),
    userID INTEGER REFERENCES users ON DELETE SET NULL,
    requestTime INTEGER NOT NULL,
    PRIMARY KEY (quorlID, deviceID)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE reports (
    ID INTEGER PRIMARY KEY,
    kind TEXT NOT NULL, -- error or feedback
    userID INTEGER REFERENCES users ON DELETE SET NULL,
    record TEXT NOT NULL, -- JSON
    createTime INTEGER NOT NULL
  ) STRICT;
  `
