export const newsSchema = `
  CREATE TABLE news (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    title TEXT NOT NULL,
    text TEXT NOT NULL,
    readPublic INTEGER NOT NULL, -- 2 for everybody in the quorl, else for the recipients
    recipientEdit INTEGER NOT NULL DEFAULT 0,
    tags TEXT NOT NULL DEFAULT '', -- separated by commas
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    lastAction INTEGER NOT NULL -- the last change or comment
  ) STRICT;
  CREATE INDEX newsOfQuorl ON news (quorlID, lastAction);

  CREATE TABLE newsRecipients (
    newsID INTEGER NOT NULL REFERENCES news ON DELETE CASCADE,
    groupID INTEGER NOT NULL REFERENCES groups ON DELETE CASCADE,
    PRIMARY KEY (newsID, groupID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX newsOfGroup ON newsRecipients (groupID);
`
