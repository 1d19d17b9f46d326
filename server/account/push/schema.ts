export const pushSchema = `
  -- Phones and browsers that receive push messages. Each is deleted with its session.
  CREATE TABLE pushClients (
    endpoint TEXT PRIMARY KEY, -- URL at the push service
    keys TEXT NOT NULL, -- JSON: keys for encrypting messages to this client
    session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX clientsOfSession ON pushClients (session);

  -- Notifications that still have to be pushed to a client.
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
 * Migration: finds the phones for push messages in one statement, after the author has got the response. A post may be
 * for thousands of users.
 */
export const queuePushesInBatches = `
  DROP TRIGGER pushNotification;
  -- Notifications up to this one have been pushed, or are queued in "pushes".
  CREATE TABLE pushedUntil (notificationID INTEGER NOT NULL) STRICT;
  INSERT INTO pushedUntil SELECT coalesce(max(ID), 0) FROM notifications;
`
