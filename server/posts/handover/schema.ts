export const outsideSchema = `
  -- What partners were asked to do with a handover.
  CREATE TABLE partnerJobs (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    postID INTEGER NOT NULL REFERENCES posts ON DELETE CASCADE,
    action TEXT NOT NULL,
    label TEXT NOT NULL, -- of the action, as it was when somebody chose it
    fields TEXT NOT NULL, -- JSON: what she filled in
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    status TEXT NOT NULL DEFAULT 'pending' CHECK (status IN ('pending', 'done', 'failed')),
    results TEXT NOT NULL DEFAULT '[]' -- JSON: markup
  ) STRICT;
  CREATE INDEX jobsOfPost ON partnerJobs (postID);
  CREATE UNIQUE INDEX openJobs ON partnerJobs (postID, action) WHERE status = 'pending';

  -- How far the staff's messages to guests have come. Times are null until then.
  CREATE TABLE guestMessages (
    commentID INTEGER PRIMARY KEY REFERENCES comments ON DELETE CASCADE,
    sent INTEGER,
    delivered INTEGER,
    read INTEGER,
    error INTEGER -- when it was given up
  ) STRICT;
  CREATE INDEX messagesToSend ON guestMessages (commentID) WHERE sent IS NULL AND error IS NULL;
`
