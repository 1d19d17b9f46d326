/** Older notifications are not sent any more. Daily summaries start for users who had already selected them. */
export const noticeMailsTables = `
  -- Who is told by e-mail what she hasn't seen in the app.
  CREATE TABLE noticeMails (
    userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
    toldUntil INTEGER NOT NULL DEFAULT 0, -- notifications up to this one have been mailed, or needn't be
    tellsUntil INTEGER, -- those up to this one are in a mail that may have left already
    mailTime INTEGER NOT NULL DEFAULT 0,
    isWaiting INTEGER NOT NULL DEFAULT 0, -- something is old enough to be mailed
    nextSummary INTEGER -- null for whoever wants none, 0 where it has still to be reckoned
  ) STRICT;
  CREATE INDEX waitingMails ON noticeMails (mailTime) WHERE isWaiting = 1;
  CREATE INDEX nextSummaries ON noticeMails (nextSummary) WHERE nextSummary IS NOT NULL;
  INSERT INTO noticeMails (userID, nextSummary) SELECT ID, 0 FROM users WHERE options ->> '$.email.dailySummary.active';

  CREATE INDEX usersByEmail ON users (email COLLATE NOCASE) WHERE email IS NOT NULL;

  CREATE TABLE mailedUntil (notificationID INTEGER NOT NULL) STRICT;
  INSERT INTO mailedUntil SELECT coalesce(max(ID), 0) FROM notifications;
`
