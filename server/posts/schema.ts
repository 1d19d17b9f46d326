export const newsSchema = `
  CREATE TABLE news (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    title TEXT NOT NULL,
    text TEXT NOT NULL,
    readPublic INTEGER NOT NULL, -- 2: visible to everybody in the quorl; otherwise to the recipients
    recipientEdit INTEGER NOT NULL DEFAULT 0,
    tags TEXT NOT NULL DEFAULT '', -- comma-separated
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    lastAction INTEGER NOT NULL -- time of the last change or comment
  ) STRICT;
  CREATE INDEX newsOfQuorl ON news (quorlID, lastAction);

  CREATE TABLE newsRecipients (
    newsID INTEGER NOT NULL REFERENCES news ON DELETE CASCADE,
    groupID INTEGER NOT NULL REFERENCES groups ON DELETE CASCADE,
    PRIMARY KEY (newsID, groupID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX newsOfGroup ON newsRecipients (groupID);
`

/** Tables for news, ideas and handovers. */
export const postsSchema = `
  CREATE TABLE posts (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    title TEXT NOT NULL,
    text TEXT NOT NULL,
    readPublic INTEGER NOT NULL, -- 2: visible to everybody in the quorl; otherwise to the recipients
    recipientEdit INTEGER NOT NULL DEFAULT 0,
    tags TEXT NOT NULL DEFAULT '', -- comma-separated
    isTemplate INTEGER NOT NULL DEFAULT 0, -- contains a template or draft
    isDraft INTEGER NOT NULL DEFAULT 0,
    templateID INTEGER,
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL, -- time of publication, which may be in the future
    lastAction INTEGER NOT NULL, -- time of the last change or comment
    isTold INTEGER NOT NULL DEFAULT 1, -- 0 until users are notified of a post that is published later
    endTime INTEGER, -- from then on it is in everybody's archive
    options TEXT NOT NULL DEFAULT '{}' -- JSON: how the end was selected, and properties of a single kind of post
  ) STRICT;
  -- One index for each sort order.
  CREATE INDEX postsByAction ON posts (kind, isTemplate, lastAction, ID);
  CREATE INDEX postsByCreation ON posts (kind, isTemplate, createTime, ID);
  CREATE INDEX postsOfQuorl ON posts (quorlID);
  CREATE INDEX postsToTell ON posts (createTime) WHERE isTold = 0;

  CREATE TABLE postRecipients (
    postID INTEGER NOT NULL REFERENCES posts ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    isReader INTEGER NOT NULL DEFAULT 0, -- may read it, but isn't a recipient
    CHECK ((userID IS NULL) != (groupID IS NULL))
  ) STRICT;
  CREATE INDEX recipientsOfPost ON postRecipients (postID);
  CREATE INDEX postsOfRecipient ON postRecipients (userID) WHERE userID IS NOT NULL;
  CREATE INDEX postsOfGroup ON postRecipients (groupID) WHERE groupID IS NOT NULL;

  -- News keep their IDs, and no ID is used twice.
  INSERT INTO sqlite_sequence (name, seq) SELECT 'posts', seq FROM sqlite_sequence WHERE name = 'news';
  INSERT INTO posts (ID, kind, quorlID, title, text, readPublic, recipientEdit, tags, createrID, createTime, lastAction)
    SELECT ID, 'news', quorlID, title, text, readPublic, recipientEdit, tags, createrID, createTime, lastAction FROM news;
  INSERT INTO postRecipients (postID, groupID) SELECT newsID, groupID FROM newsRecipients;
  DROP TABLE newsRecipients;
  DROP TABLE news;
`

export const pollsSchema = `
  CREATE TABLE polls (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    postID INTEGER NOT NULL UNIQUE REFERENCES posts ON DELETE CASCADE,
    title TEXT NOT NULL,
    text TEXT NOT NULL,
    choice INTEGER NOT NULL, -- maximum number of selected answers; 0: no limit
    isAnonymous INTEGER NOT NULL,
    deadline INTEGER,
    reminder INTEGER,
    isReminded INTEGER NOT NULL DEFAULT 0,
    isForChosen INTEGER NOT NULL, -- only for pollRecipients, not for all recipients of the post
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX pollsToRemind ON polls (reminder) WHERE isReminded = 0;

  CREATE TABLE pollAnswers (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    pollID INTEGER NOT NULL REFERENCES polls ON DELETE CASCADE,
    text TEXT NOT NULL
  ) STRICT;
  CREATE INDEX answersOfPoll ON pollAnswers (pollID);

  CREATE TABLE pollVotes (
    pollID INTEGER NOT NULL REFERENCES polls ON DELETE CASCADE,
    answerID INTEGER NOT NULL REFERENCES pollAnswers ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    createTime INTEGER NOT NULL,
    PRIMARY KEY (pollID, userID, answerID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX votesForAnswer ON pollVotes (answerID);

  CREATE TABLE pollRecipients (
    pollID INTEGER NOT NULL REFERENCES polls ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    CHECK ((userID IS NULL) != (groupID IS NULL))
  ) STRICT;
  CREATE INDEX recipientsOfPoll ON pollRecipients (pollID);
`

export const momentsSchema = `
  CREATE TABLE moments (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    text TEXT NOT NULL,
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    ticket TEXT -- no longer used
  ) STRICT;
  CREATE INDEX momentsOfQuorl ON moments (quorlID);
  CREATE INDEX momentsOfCreater ON moments (createrID);
  CREATE INDEX momentsOfTicket ON moments (ticket) WHERE ticket IS NOT NULL;
`

/** The status history of ideas, with the reasons. */
export const ideaStepsSchema = `
  CREATE TABLE ideaSteps (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    postID INTEGER NOT NULL REFERENCES posts ON DELETE CASCADE,
    status TEXT NOT NULL,
    text TEXT NOT NULL,
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX stepsOfIdea ON ideaSteps (postID);
`

/** Migration: users can be notified of changes to a post, not only of new posts. */
export const addNotifiedAction = "ALTER TABLE postsBeingTold ADD COLUMN action TEXT NOT NULL DEFAULT 'create'"

export const queuePostNotifications = `
  -- Posts with recipients who still have to be notified, in the order of their user IDs, so that each gets one notification.
  CREATE TABLE postsBeingTold (
    postID INTEGER PRIMARY KEY REFERENCES posts ON DELETE CASCADE,
    publisherID INTEGER NOT NULL REFERENCES users,
    toldUntil INTEGER NOT NULL DEFAULT 0 -- ID of the last user who was notified
  ) STRICT;

  -- Finds quickly whether a user, or one of their groups, is a recipient of a post.
  DROP INDEX recipientsOfPost;
  CREATE INDEX recipientsOfPost ON postRecipients (postID, groupID, userID);
`

/** With these indexes, lists skip the posts of other authors and other hotels without reading them. */
export const indexPostsForLists = `
  CREATE INDEX postsOfPerson ON posts (createrID);
  CREATE INDEX archivedEntries ON entryReaders (userID, kind) WHERE hasArchived = 1;

  DROP INDEX postsByAction;
  DROP INDEX postsByCreation;
  CREATE INDEX postsByAction ON posts (kind, isTemplate, lastAction, ID, quorlID);
  CREATE INDEX postsByCreation ON posts (kind, isTemplate, createTime, ID, quorlID);
`
