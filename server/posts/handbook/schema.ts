import { followedBySearch } from '../../search/followedBySearch.ts'

/** Approved versions are never overwritten. */
export const handbookSchema = `
  -- Whom a category lets, as it says itself or as those above it do. Without any row it lets everybody.
  CREATE TABLE handbookRights (
    categoryID INTEGER NOT NULL REFERENCES treeNodes ON DELETE CASCADE,
    action TEXT NOT NULL, -- read, edit or approve
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE -- neither: keeps the category closed when its people are gone
  ) STRICT;
  CREATE INDEX handbookRightsOfCategory ON handbookRights (categoryID, action, userID, groupID);

  CREATE TABLE articles (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    categoryID INTEGER NOT NULL REFERENCES treeNodes,
    title TEXT NOT NULL, -- of the version in force, as are its words
    words TEXT NOT NULL, -- folded, to sort by
    isPublished INTEGER NOT NULL, -- has a version in force
    isTemplate INTEGER NOT NULL DEFAULT 0, -- holds the content of a template or draft
    currentID INTEGER, -- the version in force, or the first one that waits
    pendingID INTEGER, -- waits for approval, or was declined
    lang TEXT NOT NULL,
    langGroup INTEGER NOT NULL DEFAULT 0, -- the same for all languages of one article
    readBase INTEGER NOT NULL, -- 5 whom the category lets, 3 also those named, 2 only those
    editBase INTEGER NOT NULL,
    notify TEXT NOT NULL, -- JSON: who hears of a new version
    reviewInterval INTEGER, -- in days
    reviewTime INTEGER,
    isReviewTold INTEGER NOT NULL DEFAULT 0,
    versionDeletionDays INTEGER,
    templateID INTEGER,
    trashUserID INTEGER REFERENCES users ON DELETE SET NULL, -- asked for its deletion, which waits for approval
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    lastChange INTEGER NOT NULL
  ) STRICT;
  -- One for each order of the list.
  CREATE INDEX articlesByTitle ON articles (categoryID, isTemplate, words, ID);
  CREATE INDEX articlesByTime ON articles (categoryID, isTemplate, createTime, ID);
  CREATE INDEX articlesOfQuorl ON articles (quorlID);
  CREATE INDEX articlesOfLangGroup ON articles (langGroup) WHERE langGroup > 0;
  CREATE INDEX articlesToReview ON articles (reviewTime) WHERE isReviewTold = 0;

  CREATE TABLE articlePeople (
    articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
    action TEXT NOT NULL, -- may read or edit it, or is to be notified
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    CHECK ((userID IS NULL) != (groupID IS NULL))
  ) STRICT;
  CREATE INDEX peopleOfArticle ON articlePeople (articleID, action);

  CREATE TABLE articleVersions (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
    version INTEGER NOT NULL,
    subversion INTEGER NOT NULL, -- counts the small changes within a version
    approval TEXT NOT NULL CHECK (approval IN ('approved', 'pending', 'declined')),
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    deletionTime INTEGER, -- when it goes for good
    ticket TEXT, -- of the form that it came from, as a hash
    feedback TEXT, -- JSON: who declined it, when and why
    comments TEXT,
    tags TEXT NOT NULL, -- separated by commas
    title TEXT NOT NULL,
    text TEXT NOT NULL
  ) STRICT;
  CREATE INDEX versionsOfArticle ON articleVersions (articleID, version, subversion);
  CREATE INDEX versionsToDelete ON articleVersions (deletionTime) WHERE deletionTime IS NOT NULL;

  CREATE TRIGGER versionDeleted AFTER DELETE ON articleVersions
  BEGIN
    DELETE FROM attachmentPools WHERE kind = 'article' AND entryID = OLD.articleID AND part = 'version/' || OLD.ID;
  END;

  CREATE TABLE versionApprovals (
    versionID INTEGER NOT NULL REFERENCES articleVersions ON DELETE CASCADE,
    reviewerID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    PRIMARY KEY (versionID, reviewerID)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE deletionApprovals (
    articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
    reviewerID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    PRIMARY KEY (articleID, reviewerID)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE versionReaders (
    articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
    version INTEGER NOT NULL,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    readTime INTEGER NOT NULL,
    PRIMARY KEY (articleID, version, userID)
  ) STRICT, WITHOUT ROWID;
`

export const articlesInSearch = followedBySearch(
  'articles',
  'currentID, isPublished, quorlID',
  row => `VALUES ('article', ${row}.ID)`,
)

/** The app has these languages by now, so articles use the names of their catalogs. */
export const languagesOfCatalogs = `
  UPDATE articles SET lang = lang || '.stavora' WHERE lang LIKE '%.utf8' AND lang NOT IN ('ar_EG.utf8', 'vi_VN.utf8');
`

export const articlesThatWait = 'CREATE INDEX articlesThatWait ON articles (pendingID) WHERE pendingID IS NOT NULL'

export const unwantedArticles = 'CREATE INDEX unwantedArticles ON articles (trashUserID) WHERE trashUserID IS NOT NULL'

export const articlesInOrder = `
  -- The list begins with what was changed last, and chapter 2 stands before chapter 10.
  DROP INDEX articlesByTime;
  CREATE INDEX articlesByChange ON articles (categoryID, isTemplate, lastChange, ID);
  UPDATE articles SET words = sortedBy(title);
`

/**
 * From now on, `createTime` is when a version was published, not when it was written. For existing versions, that is
 * when their approvers were recorded as readers.
 */
export const versionsInForce = `
  UPDATE articleVersions SET createTime = max(createTime, coalesce((
    SELECT max(readTime) FROM versionApprovals JOIN versionReaders ON userID = reviewerID
    WHERE versionID = articleVersions.ID AND versionReaders.articleID = articleVersions.articleID
      AND versionReaders.version = articleVersions.version), 0))
  WHERE approval = 'approved' AND ID IN (SELECT versionID FROM versionApprovals);
`
