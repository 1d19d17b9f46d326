/** Older notifications are not sent any more. Daily summaries start for users who had already selected them. */
export const noticeMailsTables = `
  -- Users who get emails about notifications that they haven't read in the app.
  CREATE TABLE noticeMails (
    userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
    toldUntil INTEGER NOT NULL DEFAULT 0, -- last notification that was mailed, or that needs no email
    tellsUntil INTEGER, -- last notification of an urgent email, or of one that may already have been sent
    mailTime INTEGER NOT NULL DEFAULT 0,
    isWaiting INTEGER NOT NULL DEFAULT 0, -- whether notifications are due for an email
    nextSummary INTEGER -- Unix seconds; NULL: no daily summary; 0: not calculated yet
  ) STRICT;
  CREATE INDEX waitingMails ON noticeMails (mailTime) WHERE isWaiting = 1;
  CREATE INDEX nextSummaries ON noticeMails (nextSummary) WHERE nextSummary IS NOT NULL;
  INSERT INTO noticeMails (userID, nextSummary) SELECT ID, 0 FROM users WHERE options ->> '$.email.dailySummary.active';

  CREATE INDEX usersByEmail ON users (email COLLATE NOCASE) WHERE email IS NOT NULL;

  CREATE TABLE mailedUntil (notificationID INTEGER NOT NULL) STRICT;
  INSERT INTO mailedUntil SELECT coalesce(max(ID), 0) FROM notifications;
`
