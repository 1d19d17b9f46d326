export const pushSchema = `
  -- The phones and browsers that hear of news. Each belongs to a session and ends with it, however that ends.
  CREATE TABLE pushClients (
    endpoint TEXT PRIMARY KEY, -- the address at the push service
    keys TEXT NOT NULL, -- JSON: what messages to it are encrypted with
    session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX clientsOfSession ON pushClients (session);

  -- What they have still to be told.
  CREATE TABLE pushes (
    notificationID INTEGER NOT NULL REFERENCES notifications ON DELETE CASCADE,
    endpoint TEXT NOT NULL REFERENCES pushClients ON DELETE CASCADE,
    PRIMARY KEY (notificationID, endpoint)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX pushesOfClient ON pushes (endpoint);
  CREATE TRIGGER pushNotification AFTER INSERT ON notifications BEGIN
    INSERT INTO pushes (notificationID, endpoint)
    SELECT new.ID, endpoint FROM sessions JOIN pushClients ON session = hash WHERE userID = new.userID;
  END;
`

/**
 * A post may be for thousands of users. Their phones are found in one statement, after its author has got the response.
 */
export const pushesInTurn = `
  DROP TRIGGER pushNotification;
  -- Up to this notification, phones have been told or are waiting in "pushes".
  CREATE TABLE pushedUntil (notificationID INTEGER NOT NULL) STRICT;
  INSERT INTO pushedUntil SELECT coalesce(max(ID), 0) FROM notifications;
`
