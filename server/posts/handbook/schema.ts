import { searchTriggers } from '../../search/searchTriggers.ts'

/** The articles of the handbook, their versions and rights. Approved versions are never overwritten. */
export const handbookSchema = `
  -- Rights for a category, including those inherited from its parents. An action without any row is allowed to everybody.
  CREATE TABLE handbookRights (
    categoryID INTEGER NOT NULL REFERENCES treeNodes ON DELETE CASCADE,
    action TEXT NOT NULL, -- read, edit or approve
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE -- a row with neither keeps the category restricted if its users and groups are deleted
  ) STRICT;
  CREATE INDEX handbookRightsOfCategory ON handbookRights (categoryID, action, userID, groupID);

  CREATE TABLE articles (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    categoryID INTEGER NOT NULL REFERENCES treeNodes,
    title TEXT NOT NULL, -- title of the current version
    words TEXT NOT NULL, -- normalised title, for sorting
    isPublished INTEGER NOT NULL, -- whether a version has been approved
    isTemplate INTEGER NOT NULL DEFAULT 0, -- contains a template or draft
    currentID INTEGER, -- current version; before the first approval, the pending one
    pendingID INTEGER, -- version that is pending, or was declined
    lang TEXT NOT NULL,
    langGroup INTEGER NOT NULL DEFAULT 0, -- the same number for all translations of an article
    readBase INTEGER NOT NULL, -- who may read it: 5 as in the category, 3 also users and groups in articlePeople, 2 only these
    editBase INTEGER NOT NULL,
    notify TEXT NOT NULL, -- JSON: who is notified of a new version
    reviewInterval INTEGER, -- in days
    reviewTime INTEGER,
    isReviewTold INTEGER NOT NULL DEFAULT 0,
    versionDeletionDays INTEGER,
    templateID INTEGER,
    trashUserID INTEGER REFERENCES users ON DELETE SET NULL, -- user who requested the deletion, which has to be approved
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    lastChange INTEGER NOT NULL
  ) STRICT;
  -- One index for each sort order.
  CREATE INDEX articlesByTitle ON articles (categoryID, isTemplate, words, ID);
  CREATE INDEX articlesByTime ON articles (categoryID, isTemplate, createTime, ID);
  CREATE INDEX articlesOfQuorl ON articles (quorlID);
  CREATE INDEX articlesOfLangGroup ON articles (langGroup) WHERE langGroup > 0;
  CREATE INDEX articlesToReview ON articles (reviewTime) WHERE isReviewTold = 0;

  CREATE TABLE articlePeople (
    articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
    action TEXT NOT NULL, -- whether these users may read or edit it, or are notified
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    CHECK ((userID IS NULL) != (groupID IS NULL))
  ) STRICT;
  CREATE INDEX peopleOfArticle ON articlePeople (articleID, action);

  CREATE TABLE articleVersions (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    articleID INTEGER NOT NULL REFERENCES articles ON DELETE CASCADE,
    version INTEGER NOT NULL,
    subversion INTEGER NOT NULL, -- number of the minor change within a version
    approval TEXT NOT NULL CHECK (approval IN ('approved', 'pending', 'declined')),
    createrID INTEGER NOT NULL REFERENCES users,
    createTime INTEGER NOT NULL,
    deletionTime INTEGER, -- when it is deleted permanently
    ticket TEXT, -- for imported pages: hashed upload session and file ID, so that a retry imports nothing twice
    feedback TEXT, -- JSON: who declined it, when and why
    comments TEXT,
    tags TEXT NOT NULL, -- comma-separated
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

export const articlesInSearch = searchTriggers(
  'articles',
  'currentID, isPublished, quorlID',
  row => `VALUES ('article', ${row}.ID)`,
)

/** The app has been translated to more languages since. Articles in these languages now use the IDs of the catalogs. */
export const renameArticleLanguages = `
  UPDATE articles SET lang = lang || '.stavora' WHERE lang LIKE '%.utf8' AND lang NOT IN ('ar_EG.utf8', 'vi_VN.utf8');
`

export const indexPendingArticles = 'CREATE INDEX articlesThatWait ON articles (pendingID) WHERE pendingID IS NOT NULL'

export const indexArticlesToDelete =
  'CREATE INDEX unwantedArticles ON articles (trashUserID) WHERE trashUserID IS NOT NULL'

export const sortArticlesNaturally = `
  -- Lists are sorted by the latest change, or by title, with chapter 2 before chapter 10.
  DROP INDEX articlesByTime;
  CREATE INDEX articlesByChange ON articles (categoryID, isTemplate, lastChange, ID);
  UPDATE articles SET words = sortedBy(title);
`

/**
 * From now on, `createTime` is when a version was published, not when it was written. For existing versions, that is
 * when their approvers were recorded as readers.
 */
export const setPublishingTimes = `
  UPDATE articleVersions SET createTime = max(createTime, coalesce((
    SELECT max(readTime) FROM versionApprovals JOIN versionReaders ON userID = reviewerID
    WHERE versionID = articleVersions.ID AND versionReaders.articleID = articleVersions.articleID
      AND versionReaders.version = articleVersions.version), 0))
  WHERE approval = 'approved' AND ID IN (SELECT versionID FROM versionApprovals);
`
