/** Tables and columns for permissions, contact data, and the steps that users have to complete first. */
export const accountTables = `
  ALTER TABLE quorls ADD COLUMN options TEXT NOT NULL DEFAULT '{}'; -- JSON: further fields of the response to quorl.json
  ALTER TABLE quorls ADD COLUMN networks TEXT NOT NULL DEFAULT '[]'; -- JSON: if set, the quorl is only available from these IP addresses and ranges
  ALTER TABLE quorls ADD COLUMN passwordPolicies TEXT NOT NULL DEFAULT '[]'; -- JSON
  ALTER TABLE quorls ADD COLUMN privacyTime INTEGER NOT NULL DEFAULT 0; -- last change of the privacy policy
  ALTER TABLE quorls ADD COLUMN chain TEXT; -- quorls with the same value are connected

  ALTER TABLE groups ADD COLUMN isOpen INTEGER NOT NULL DEFAULT 0; -- whether connected quorls may add their own users

  -- When the user accepted the terms and privacy policy; NULL: not yet.
  ALTER TABLE memberships ADD COLUMN acceptTime INTEGER DEFAULT 0;

  ALTER TABLE users ADD COLUMN chosenGender TEXT;
  ALTER TABLE users ADD COLUMN telefon TEXT NOT NULL DEFAULT '';
  ALTER TABLE users ADD COLUMN personnelNumber TEXT NOT NULL DEFAULT '';
  ALTER TABLE users ADD COLUMN birthDate INTEGER; -- midnight UTC of the day
  ALTER TABLE users ADD COLUMN startDate INTEGER; -- midnight UTC of the day
  ALTER TABLE users ADD COLUMN passwordTime INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE users ADD COLUMN pin TEXT; -- hashed
  ALTER TABLE users ADD COLUMN isNew INTEGER NOT NULL DEFAULT 0; -- hasn't completed the first steps yet
  ALTER TABLE users ADD COLUMN needsPassword INTEGER NOT NULL DEFAULT 0; -- has to choose a new password, since another user knows this one
  ALTER TABLE users ADD COLUMN needsPin INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE users ADD COLUMN options TEXT NOT NULL DEFAULT '{}'; -- JSON

  CREATE TABLE rights (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE, -- NULL: every member
    module TEXT NOT NULL,
    action TEXT NOT NULL
  ) STRICT;
  CREATE INDEX rightsOfQuorl ON rights (quorlID);

  CREATE TABLE absences (
    userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
    startTime INTEGER NOT NULL,
    endTime INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE passwordResets (
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    byUserID INTEGER REFERENCES users ON DELETE SET NULL,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    reason TEXT NOT NULL,
    createTime INTEGER NOT NULL
  ) STRICT;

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

  CREATE TABLE metaTypes (
    ID INTEGER PRIMARY KEY,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    type TEXT NOT NULL CHECK (type IN ('tag', 'text', 'select', 'mselect')),
    name TEXT NOT NULL,
    choices TEXT NOT NULL DEFAULT '[]' -- JSON: names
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
  CREATE INDEX nodesOfTree ON treeNodes (tree, quorlID);
  CREATE INDEX nodesOfParent ON treeNodes (parentID);
`

/** The user's browser language at the last sign-in. Mails and notifications use it if the hotel has no language. */
export const addBrowserLanguage = 'ALTER TABLE users ADD COLUMN browserLanguage TEXT'

/** The table is no longer needed, since password resets are in the log, like similar events. */
export const dropPasswordResets = 'DROP TABLE passwordResets'

/** Whether users have to accept the terms and the privacy policy. Hotels without these don't ask for it. */
export const addAsksForTerms = 'ALTER TABLE quorls ADD COLUMN asksForTerms INTEGER NOT NULL DEFAULT 1'

/** Distinguishes hotels from head offices, which have no rooms to look after. */
export const addQuorlKind = "ALTER TABLE quorls ADD COLUMN kind TEXT NOT NULL DEFAULT 'hotel' CHECK (kind IN ('hotel', 'office'))"

/** Logins without accents, so that Hadžić can sign in on any keyboard. */
export const addLoginWords = `
  ALTER TABLE users ADD COLUMN loginWords TEXT; -- the login, normalised by folded()
  UPDATE users SET loginWords = folded(login);
  CREATE INDEX usersByLoginWords ON users (loginWords);
`

/**
 * The default lists that the app created for a new hotel, as JSON. They can be replaced until somebody changes them.
 */
export const addListsGiven = 'ALTER TABLE quorls ADD COLUMN listsGiven TEXT'

/** Fix: users who are external in their home hotel counted as internal in all others. */
export const fixExternalMemberships = `
  UPDATE memberships SET states = replace(home.states, ',showUserImage', '') || iif(memberships.states = '', '', ',' || memberships.states)
  FROM users JOIN memberships AS home ON home.userID = users.ID AND home.quorlID = homequorlID
  WHERE memberships.userID = users.ID AND memberships.quorlID != homequorlID
    AND home.states LIKE 'external%' AND memberships.states NOT LIKE 'external%';
`

/** Fix: users who had left their home hotel, but worked in another one, found nothing there. */
export const fixLeftHomeQuorls = `
  UPDATE users SET homequorlID = (
    SELECT quorlID FROM memberships WHERE userID = users.ID AND isActivated != '0'
    ORDER BY quorlID != homequorlID, quorlID LIMIT 1)
  WHERE EXISTS (SELECT 1 FROM memberships WHERE userID = users.ID AND isActivated != '0');
`

/** When the user was marked as having left this hotel, if it was their home hotel. */
export const addHomeUntil = 'ALTER TABLE memberships ADD COLUMN homeUntil INTEGER'

/** When the server last sent the name to the app, or 0. It deletes the name once the app has confirmed it. */
export const addSentTime = 'ALTER TABLE staleNames ADD COLUMN sentTime INTEGER NOT NULL DEFAULT 0'
