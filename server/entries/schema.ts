/**
 * Tables for what entries of all kinds have. `kind`, `entryID` and `dayID` identify an entry of any kind, so there is
 * no foreign key: call `deleteEntryData` when deleting an entry.
 */
export const entriesSchema = `
  CREATE TABLE attachmentPools (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL, -- whoever may read this entry may open the files
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    part TEXT NOT NULL, -- '' for the entry's own files, 'comment/ID' for those of a comment
    sort TEXT NOT NULL DEFAULT 'ID',
    UNIQUE (kind, entryID, dayID, part)
  ) STRICT;

  CREATE TABLE uploadSessions (
    ticket TEXT PRIMARY KEY, -- a hash
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    poolID INTEGER REFERENCES attachmentPools ON DELETE SET NULL, -- what it began with
    createTime INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE attachments (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    poolID INTEGER REFERENCES attachmentPools ON DELETE CASCADE,
    ticket TEXT REFERENCES uploadSessions ON DELETE SET NULL, -- the session that brought it
    role TEXT NOT NULL,
    mimeType TEXT NOT NULL,
    title TEXT NOT NULL,
    file TEXT, -- its name in the folder of files; links and linked entries have none
    hash TEXT NOT NULL DEFAULT '', -- proves, with the ID, that the address was given out by this server
    content TEXT, -- hash of what is in the file, to recognise one that is sent again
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

  -- What an upload session takes out of the pool it began with, once it is saved.
  CREATE TABLE uploadRemovals (
    ticket TEXT NOT NULL REFERENCES uploadSessions ON DELETE CASCADE,
    attachmentID INTEGER NOT NULL REFERENCES attachments ON DELETE CASCADE,
    PRIMARY KEY (ticket, attachmentID)
  ) STRICT, WITHOUT ROWID;

  -- Files that nothing names any more. They are deleted from the disk after the change is safe.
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
    hash TEXT PRIMARY KEY, -- of the request's id, which stands in the archive's address
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    attachments TEXT NOT NULL, -- JSON: ids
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
    isReplyTo INTEGER, -- may name a comment that was deleted
    createTime INTEGER NOT NULL,
    updateTime INTEGER
  ) STRICT;
  CREATE INDEX commentsOfThread ON comments (threadID);

  CREATE TABLE reactions (
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    commentID INTEGER NOT NULL, -- 0 for the entry itself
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

  -- What an entry is to one person.
  CREATE TABLE entryReaders (
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    firstReadTime INTEGER NOT NULL DEFAULT 0,
    readTime INTEGER NOT NULL DEFAULT 0, -- 0 when unread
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
    createrID INTEGER NOT NULL REFERENCES users, -- who did it
    text TEXT NOT NULL DEFAULT '',
    commentID INTEGER,
    timestamp INTEGER NOT NULL,
    isOpen INTEGER NOT NULL DEFAULT 1 -- until it is read or swiped away
  ) STRICT;
  CREATE INDEX openNotifications ON notifications (userID, ID) WHERE isOpen = 1;
  CREATE INDEX notificationsOfUser ON notifications (userID, ID);
  CREATE INDEX notificationsOfEntry ON notifications (kind, entryID, dayID);

  -- Counts the changes of a person's open notifications: every device asks each minute whether there was one.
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
    userID INTEGER NOT NULL REFERENCES users, -- who did it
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

  -- What entries carry in the fields that their quorl defined.
  CREATE TABLE entryMeta (
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    metaTypeID INTEGER NOT NULL REFERENCES metaTypes ON DELETE CASCADE,
    value TEXT NOT NULL,
    PRIMARY KEY (kind, entryID, dayID, metaTypeID, value)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX entriesOfMeta ON entryMeta (metaTypeID, value);

  -- News about the product itself.
  CREATE TABLE tipps (
    ID INTEGER PRIMARY KEY,
    isUpdate INTEGER NOT NULL,
    title TEXT NOT NULL, -- may hold markup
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
    type TEXT NOT NULL, -- the word of its form
    itemType TEXT NOT NULL, -- as the form named it
    kind TEXT NOT NULL, -- the hidden entry that holds the content
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL DEFAULT 0,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    isDraft INTEGER NOT NULL,
    title TEXT NOT NULL,
    description TEXT NOT NULL,
    words TEXT NOT NULL, -- of title and description, as they are searched for; each after a blank
    categoryID INTEGER REFERENCES treeNodes ON DELETE SET NULL,
    base TEXT, -- 'named' when nobody may use it but those in templateRights
    options TEXT NOT NULL, -- JSON, as the form sent it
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

  -- When somebody last made an entry from a template.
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
    time INTEGER NOT NULL, -- when the form was last known to be open
    UNIQUE (kind, entryID, userID)
  ) STRICT;

  -- Whoever has these entries gets the templates for them.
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

/** Lets activities about a comment be updated and deleted with it. */
export const tracesSchema = 'ALTER TABLE activities ADD COLUMN commentID INTEGER'

export const announcementsSchema = `
  CREATE TABLE announcements (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    headline TEXT NOT NULL,
    teaser TEXT,
    imgType TEXT NOT NULL, -- predefined, upload or url; an uploaded picture lies among the files of the entry
    imgKey TEXT,
    imgUrl TEXT,
    expiration TEXT NOT NULL, -- at a time, or once everybody has "read" it
    expirationTime INTEGER,
    isForAll INTEGER NOT NULL, -- also for those who may read the entry without being addressed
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

/** Needed to limit the uploads of unsaved forms. The size of older files is unknown. */
export const sizesOfFiles = 'ALTER TABLE attachments ADD COLUMN size INTEGER NOT NULL DEFAULT 0'

/**
 * Identifies the files that a form removed by name instead of ID: copies have the same name, and the record survives
 * the deletion of the file.
 */
export const removalsByName = `
  CREATE TABLE namedRemovals (
    ticket TEXT NOT NULL REFERENCES uploadSessions ON DELETE CASCADE,
    name TEXT NOT NULL, -- of a file on the disk, the address of a link, or the linked entry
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
export const noticesOfTwoSorts = `
  ALTER TABLE notifications ADD COLUMN isAsked INTEGER NOT NULL DEFAULT 0;
  UPDATE notifications SET isAsked = 1 WHERE isOpen = 1 AND action IN (
    'assign', 'invite', 'mention', 'remind', 'reminder', 'regress', 'submit', 'review', 'discard');
  DROP INDEX openNotifications;
  CREATE INDEX openNotifications ON notifications (userID, kind, entryID, dayID, isAsked, ID) WHERE isOpen = 1;

  CREATE TABLE goneEntries (
    ID INTEGER PRIMARY KEY,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    itemType TEXT NOT NULL, -- what it was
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

export const activitiesByPerson = 'CREATE INDEX activitiesByPerson ON activities (userID, timestamp)'

/** When a comment was written, if it was queued offline. */
export const commentsThatWaited = 'ALTER TABLE comments ADD COLUMN writtenTime INTEGER'

/** Bookmarks are deleted with their entry. */
export const memorizedByEntry = 'CREATE INDEX memorizedOfEntry ON memorized (kind, entryID, dayID)'
