/**
 * Tables for comments, files and whatever else entries of all kinds have. `kind`, `entryID` and `dayID` identify an
 * entry of any kind, so there is no foreign key: call `deleteEntryData` when deleting an entry.
 */
export const entriesSchema = `
  CREATE TABLE attachmentPools (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL, -- users who may read this entry may open the files
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    part TEXT NOT NULL, -- '': files of the entry itself; 'comment/ID': files of a comment
    sort TEXT NOT NULL DEFAULT 'ID',
    UNIQUE (kind, entryID, dayID, part)
  ) STRICT;

  CREATE TABLE uploadSessions (
    ticket TEXT PRIMARY KEY, -- hashed
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    poolID INTEGER REFERENCES attachmentPools ON DELETE SET NULL, -- the files that the form had when it was opened
    createTime INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE attachments (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    poolID INTEGER REFERENCES attachmentPools ON DELETE CASCADE,
    ticket TEXT REFERENCES uploadSessions ON DELETE SET NULL, -- the session in which it was uploaded
    role TEXT NOT NULL,
    mimeType TEXT NOT NULL,
    title TEXT NOT NULL,
    file TEXT, -- name on the disk; NULL for links and linked entries
    hash TEXT NOT NULL DEFAULT '', -- random part of the URL, so that nobody can guess it
    content TEXT, -- hash of the content, to recognise a file that is sent again
    link TEXT,
    item TEXT, -- JSON: the linked entry
    hidden INTEGER NOT NULL DEFAULT 0,
    meta TEXT NOT NULL DEFAULT '{}', -- JSON
    createrID INTEGER REFERENCES users ON DELETE SET NULL,
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX attachmentsOfPool ON attachments (poolID);
  CREATE INDEX attachmentsOfSession ON attachments (ticket);
  CREATE INDEX attachmentsOfFile ON attachments (file);

  -- Files that were removed in a form. They are deleted when the form is saved.
  CREATE TABLE uploadRemovals (
    ticket TEXT NOT NULL REFERENCES uploadSessions ON DELETE CASCADE,
    attachmentID INTEGER NOT NULL REFERENCES attachments ON DELETE CASCADE,
    PRIMARY KEY (ticket, attachmentID)
  ) STRICT, WITHOUT ROWID;

  -- Files that no attachment uses any more. They are deleted from the disk after the transaction has been committed.
  CREATE TABLE orphanFiles (file TEXT PRIMARY KEY) STRICT, WITHOUT ROWID;
  CREATE TRIGGER attachmentDeleted AFTER DELETE ON attachments WHEN OLD.file IS NOT NULL
  BEGIN
    INSERT OR IGNORE INTO orphanFiles (file)
      SELECT OLD.file WHERE NOT EXISTS (SELECT 1 FROM attachments WHERE file = OLD.file);
  END;

  CREATE TABLE fileTokens (
    hash TEXT PRIMARY KEY,
    session TEXT NOT NULL UNIQUE REFERENCES sessions ON DELETE CASCADE
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE archives (
    hash TEXT PRIMARY KEY, -- hashed request ID, which is part of the archive's URL
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    attachments TEXT NOT NULL, -- JSON: IDs
    createTime INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE commentThreads (
    ID INTEGER PRIMARY KEY,
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    type TEXT NOT NULL DEFAULT 'STANDARD',
    open INTEGER NOT NULL DEFAULT 1,
    closerID INTEGER REFERENCES users ON DELETE SET NULL,
    closeTime INTEGER,
    UNIQUE (kind, entryID, dayID, type)
  ) STRICT;

  CREATE TABLE comments (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    threadID INTEGER NOT NULL REFERENCES commentThreads ON DELETE CASCADE,
    createrID INTEGER NOT NULL REFERENCES users,
    text TEXT NOT NULL,
    contentType TEXT NOT NULL,
    isReplyTo INTEGER, -- may be the ID of a deleted comment
    createTime INTEGER NOT NULL,
    updateTime INTEGER
  ) STRICT;
  CREATE INDEX commentsOfThread ON comments (threadID);

  CREATE TABLE reactions (
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    commentID INTEGER NOT NULL, -- 0: the entry itself
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    reactionTypeID INTEGER NOT NULL,
    PRIMARY KEY (kind, entryID, dayID, commentID, userID)
  ) STRICT, WITHOUT ROWID;
  CREATE TRIGGER commentDeleted AFTER DELETE ON comments
  BEGIN
    DELETE FROM attachmentPools WHERE part = 'comment/' || OLD.ID
      AND (kind, entryID, dayID) = (SELECT kind, entryID, dayID FROM commentThreads WHERE ID = OLD.threadID);
    DELETE FROM reactions WHERE commentID = OLD.ID
      AND (kind, entryID, dayID) = (SELECT kind, entryID, dayID FROM commentThreads WHERE ID = OLD.threadID);
  END;

  -- Whether a user has read an entry, likes it, observes it and so on.
  CREATE TABLE entryReaders (
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    firstReadTime INTEGER NOT NULL DEFAULT 0,
    readTime INTEGER NOT NULL DEFAULT 0, -- 0: unread
    isLiker INTEGER NOT NULL DEFAULT 0,
    isObserver INTEGER NOT NULL DEFAULT 0,
    isIgnorer INTEGER NOT NULL DEFAULT 0,
    hasArchived INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (kind, entryID, dayID, userID)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE notifications (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    action TEXT NOT NULL,
    createrID INTEGER NOT NULL REFERENCES users, -- user who did it
    text TEXT NOT NULL DEFAULT '',
    commentID INTEGER,
    timestamp INTEGER NOT NULL,
    isOpen INTEGER NOT NULL DEFAULT 1 -- 0 as soon as it is read or dismissed
  ) STRICT;
  CREATE INDEX openNotifications ON notifications (userID, ID) WHERE isOpen = 1;
  CREATE INDEX notificationsOfUser ON notifications (userID, ID);
  CREATE INDEX notificationsOfEntry ON notifications (kind, entryID, dayID);

  -- Number of changes to each user's open notifications. Every device polls it each minute.
  CREATE TABLE notificationChanges (
    userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
    lastChange INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE activities (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    action TEXT NOT NULL,
    userID INTEGER NOT NULL REFERENCES users, -- user who did it
    text TEXT NOT NULL DEFAULT '',
    timestamp INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX activitiesOfQuorl ON activities (quorlID, ID);
  CREATE INDEX activitiesOfUser ON activities (userID, ID);
  CREATE INDEX activitiesOfEntry ON activities (kind, entryID, dayID);

  CREATE TABLE memorized (
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    listType TEXT NOT NULL CHECK (listType IN ('watchList', 'favList')),
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    tags TEXT NOT NULL,
    notes TEXT NOT NULL,
    remindTime INTEGER,
    hasReminded INTEGER NOT NULL DEFAULT 0,
    createTime INTEGER NOT NULL,
    PRIMARY KEY (userID, listType, kind, entryID, dayID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX reminders ON memorized (userID, remindTime) WHERE remindTime IS NOT NULL AND hasReminded = 0;

  -- Values of the fields in metaTypes, which each quorl defines.
  CREATE TABLE entryMeta (
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    metaTypeID INTEGER NOT NULL REFERENCES metaTypes ON DELETE CASCADE,
    value TEXT NOT NULL,
    PRIMARY KEY (kind, entryID, dayID, metaTypeID, value)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX entriesOfMeta ON entryMeta (metaTypeID, value);

  -- News about the app itself.
  CREATE TABLE tipps (
    ID INTEGER PRIMARY KEY,
    isUpdate INTEGER NOT NULL,
    title TEXT NOT NULL, -- may contain markup
    content TEXT NOT NULL,
    important INTEGER NOT NULL DEFAULT 0,
    createTime INTEGER NOT NULL,
    validUntil INTEGER
  ) STRICT;
  CREATE TABLE tippReaders (
    tippID INTEGER NOT NULL REFERENCES tipps ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    viewTime INTEGER NOT NULL,
    ignore INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (tippID, userID)
  ) STRICT, WITHOUT ROWID;
`

/** Templates and drafts, and who is editing what. */
export const templatesSchema = `
  CREATE TABLE templates (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    type TEXT NOT NULL, -- type of the form
    itemType TEXT NOT NULL, -- kind of entry, as sent by the form
    kind TEXT NOT NULL, -- with the next two columns: the hidden entry that has the content
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL DEFAULT 0,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    isDraft INTEGER NOT NULL,
    title TEXT NOT NULL,
    description TEXT NOT NULL,
    words TEXT NOT NULL, -- normalised words of title and description for the search, each after a space
    categoryID INTEGER REFERENCES treeNodes ON DELETE SET NULL,
    base TEXT, -- 'named': only users and groups in templateRights may use it
    options TEXT NOT NULL, -- JSON, as sent by the form
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    UNIQUE (kind, entryID, dayID)
  ) STRICT;
  CREATE INDEX templatesOfQuorl ON templates (quorlID, type, isDraft);
  CREATE INDEX draftsOfUser ON templates (createrID) WHERE isDraft = 1;

  CREATE TABLE templateRights (
    templateID INTEGER NOT NULL REFERENCES templates ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    action TEXT NOT NULL CHECK (action IN ('use', 'edit')),
    CHECK ((userID IS NULL) != (groupID IS NULL))
  ) STRICT;
  CREATE INDEX rightsOfTemplate ON templateRights (templateID);

  -- When each user last created an entry from a template.
  CREATE TABLE templateUses (
    templateID INTEGER NOT NULL REFERENCES templates ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    time INTEGER NOT NULL,
    PRIMARY KEY (userID, templateID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX usesOfTemplate ON templateUses (templateID);

  CREATE TABLE editLocks (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    time INTEGER NOT NULL, -- last time when the form was known to be open
    UNIQUE (kind, entryID, userID)
  ) STRICT;

  -- Quorls with these modules also get their templates.
  ${Object.entries({
    handovers: 'handoverTemplates',
    news: 'newsTemplates',
    ideas: 'ideaTemplates',
    handbook: 'articleTemplates',
    tasks2: 'tmTemplates',
    calendar2: 'calendarTemplates',
  })
    .map(
      ([product, template]) => `UPDATE quorls SET products = json_insert(products, '$[#]', '${template}')
    WHERE products LIKE '%"${product}"%' AND products NOT LIKE '%"${template}"%';`,
    )
    .join('\n  ')}
`

/** Links an activity to the comment that it is about, so that it is updated and deleted with the comment. */
export const linkActivitiesToComments = 'ALTER TABLE activities ADD COLUMN commentID INTEGER'

export const announcementsSchema = `
  CREATE TABLE announcements (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    headline TEXT NOT NULL,
    teaser TEXT,
    imgType TEXT NOT NULL, -- predefined, upload or url; an uploaded image is one of the entry's files
    imgKey TEXT,
    imgUrl TEXT,
    expiration TEXT NOT NULL, -- "time", or "read": once all recipients have read the entry
    expirationTime INTEGER,
    isForAll INTEGER NOT NULL, -- also shown to users who may read the entry, but aren't recipients
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    UNIQUE (kind, entryID, dayID)
  ) STRICT;
  CREATE INDEX announcementsOfQuorl ON announcements (quorlID, createTime);
`

/** Records who has saved the form of an entry, with the idempotency key of the request. */
export const entryEditsTable = `
  CREATE TABLE entryEdits (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    requestKey TEXT NOT NULL
  ) STRICT;
  CREATE INDEX editsOfEntry ON entryEdits (kind, entryID);
`

/** Adds the size of files, by which the uploads of unsaved forms are limited. The size of older files is unknown. */
export const addAttachmentSize = 'ALTER TABLE attachments ADD COLUMN size INTEGER NOT NULL DEFAULT 0'

/**
 * Identifies the files that a form removed by name instead of ID: copies have the same name, and the record survives
 * the deletion of the file.
 */
export const identifyRemovalsByName = `
  CREATE TABLE namedRemovals (
    ticket TEXT NOT NULL REFERENCES uploadSessions ON DELETE CASCADE,
    name TEXT NOT NULL, -- name of a file on the disk, URL of a link, or the linked entry as JSON
    PRIMARY KEY (ticket, name)
  ) STRICT, WITHOUT ROWID;
  INSERT OR IGNORE INTO namedRemovals
    SELECT uploadRemovals.ticket, coalesce(file, link, item, '')
    FROM uploadRemovals JOIN attachments ON attachments.ID = attachmentID;
  DROP TABLE uploadRemovals;
  ALTER TABLE namedRemovals RENAME TO uploadRemovals;
`

/**
 * Separates action requests from other notifications. Adds tombstones with title and date of entries that were deleted,
 * or that the user may no longer read.
 */
export const separateActionRequests = `
  ALTER TABLE notifications ADD COLUMN isAsked INTEGER NOT NULL DEFAULT 0;
  UPDATE notifications SET isAsked = 1 WHERE isOpen = 1 AND action IN (
    'assign', 'invite', 'mention', 'remind', 'reminder', 'regress', 'submit', 'review', 'discard');
  DROP INDEX openNotifications;
  CREATE INDEX openNotifications ON notifications (userID, kind, entryID, dayID, isAsked, ID) WHERE isOpen = 1;

  CREATE TABLE goneEntries (
    ID INTEGER PRIMARY KEY,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    itemType TEXT NOT NULL, -- type of the deleted entry
    title TEXT NOT NULL,
    time INTEGER,
    isAllDay INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE noticesEndedUntil (time INTEGER NOT NULL) STRICT;
  INSERT INTO noticesEndedUntil VALUES (0);
  CREATE INDEX postsByEnd ON posts (endTime) WHERE endTime IS NOT NULL;
  CREATE INDEX pollsByEnd ON polls (deadline) WHERE deadline IS NOT NULL;
  CREATE INDEX appointmentsByEnd ON appointmentDays (endTime) WHERE isTemplate = 0;
  DROP INDEX beginningSoon;
`

/** Whether a push service has accepted a message about the notification for at least one of the user's devices. */
export const addIsPushed = 'ALTER TABLE notifications ADD COLUMN isPushed INTEGER NOT NULL DEFAULT 0'

export const indexActivitiesByUser = 'CREATE INDEX activitiesByPerson ON activities (userID, timestamp)'

/** When a comment was written, if it was queued offline. */
export const addWrittenTime = 'ALTER TABLE comments ADD COLUMN writtenTime INTEGER'

/** Index to find the bookmarks of an entry when the entry is deleted. */
export const indexBookmarksByEntry = 'CREATE INDEX memorizedOfEntry ON memorized (kind, entryID, dayID)'
