export const partnersSchema = `
  -- Actions that users requested from partner systems for a handover.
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

  -- Delivery status of messages to guests. Each time is NULL until it has happened.
  CREATE TABLE guestMessages (
    commentID INTEGER PRIMARY KEY REFERENCES comments ON DELETE CASCADE,
    sent INTEGER,
    delivered INTEGER,
    read INTEGER,
    error INTEGER -- when sending failed for good
  ) STRICT;
  CREATE INDEX messagesToSend ON guestMessages (commentID) WHERE sent IS NULL AND error IS NULL;
`
