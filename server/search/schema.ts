import { searchTriggers } from './searchTriggers.ts'

/** The index contains nothing but words. What a hit shows, and who can read it, is taken from the entry itself. */
export const searchSchema = `
  CREATE TABLE searchPlaces (
    ID INTEGER PRIMARY KEY, -- begins with the entry's time, so that the newest entries are found without sorting
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    UNIQUE (kind, entryID, dayID)
  ) STRICT;

  -- Normalised words. A prefix tells in which part of the entry a word is: see search/searchIndex.ts.
  CREATE VIRTUAL TABLE searchWords USING fts5 (
    words, content = '', contentless_delete = 1, detail = none, tokenize = "ascii tokenchars '@#!~'");

  -- Entries that have to be indexed again, which happens at the end of each transaction.
  CREATE TABLE searchChanges (
    kind TEXT NOT NULL,
    entryID INTEGER NOT NULL,
    PRIMARY KEY (kind, entryID)
  ) STRICT, WITHOUT ROWID;

  ${searchTriggers('commentThreads', 'entryID', row => `VALUES (${row}.kind, ${row}.entryID)`)}
  ${searchTriggers('comments', 'text', row => `SELECT kind, entryID FROM commentThreads WHERE ID = ${row}.threadID`)}
  ${searchTriggers('users', 'name, position, department', row => `VALUES ('user', ${row}.ID)`)}
  ${searchTriggers('memberships', 'isActivated', row => `VALUES ('user', ${row}.userID)`)}
  ${searchTriggers('news', 'title, text, tags, createTime', row => `VALUES ('news', ${row}.ID)`)}
  ${searchTriggers('tasks', 'isDraft', row => `VALUES ('task', ${row}.ID)`, ['change'])}
  ${searchTriggers('taskDays', 'versionID, createTime', row => `VALUES ('task', ${row}.taskID)`)}
  ${searchTriggers(
    'taskVersions',
    'title, text, catExtra, locExtra, categoryID, locationID, options',
    row => `SELECT 'task', taskID FROM taskDays WHERE versionID = ${row}.ID`,
    ['change'],
  )}

  CREATE VIEW nodesBelow AS
    WITH RECURSIVE below (topID, ID) AS (
      SELECT ID, ID FROM treeNodes
      UNION ALL SELECT topID, treeNodes.ID FROM below JOIN treeNodes ON parentID = below.ID)
    SELECT topID, ID FROM below;
  ${searchTriggers(
    'treeNodes',
    'name, parentID',
    row => `
      SELECT 'task', taskID FROM taskDays
      WHERE quorlID = ${row}.quorlID AND (
        locationID IN (SELECT ID FROM nodesBelow WHERE topID = ${row}.ID)
        OR categoryID IN (SELECT ID FROM nodesBelow WHERE topID = ${row}.ID))`,
    ['change'],
  )}

  -- Index all existing entries.
  INSERT INTO searchChanges
    SELECT 'user', ID FROM users UNION ALL SELECT 'news', ID FROM news UNION ALL SELECT 'task', ID FROM tasks;
`

export const postsInSearch = searchTriggers(
  'posts',
  'title, text, tags, createTime, isTemplate',
  row => `VALUES (${row}.kind, ${row}.ID)`,
)

/**
 * Adds the first one to six letters of each word to the search index. Users search for beginnings of words, and without
 * these SQLite would have to read every word.
 */
export const beginningsInSearch = `
  DROP TABLE searchWords;
  CREATE VIRTUAL TABLE searchWords USING fts5 (
    words, content = '', contentless_delete = 1, detail = none, prefix = '1 2 3 4 5 6', tokenize = "ascii tokenchars '@#!~'");
  INSERT OR IGNORE INTO searchChanges SELECT kind, entryID FROM searchPlaces;
`

/**
 * After a tree node has changed, updates the search index only for the entries below it. With many hotels, the view of
 * all nodes was slow.
 */
export const nodesInSearch = `
  DROP TRIGGER treeNodesChangedForSearch;
  DROP TRIGGER placeOfAppointmentForSearch;
  DROP VIEW nodesBelow;
  ${searchTriggers(
    'treeNodes',
    'name, parentID',
    row => `
      WITH RECURSIVE below (ID) AS (
        VALUES (${row}.ID)
        UNION ALL SELECT treeNodes.ID FROM below JOIN treeNodes ON parentID = below.ID)
      SELECT 'task', taskID FROM taskDays
      WHERE quorlID = ${row}.quorlID AND (locationID IN below OR categoryID IN below)
      UNION ALL SELECT 'calendar', taskID FROM appointmentVersions WHERE locationID IN below`,
    ['change'],
  )}
`

/** Makes the fields of lost property searchable: where something is kept, and who has received it. */
export const fieldsInSearch = `
  ${searchTriggers(
    'taskHistory',
    'fields',
    row => `SELECT 'task', taskID FROM taskDays WHERE eventID = ${row}.eventID AND ${row}.fields IS NOT NULL`,
    ['come'],
  )}
  INSERT OR IGNORE INTO searchChanges
    SELECT 'task', taskID FROM taskDays WHERE list NOT IN ('tasks', 'repair', 'guest', 'template');
`

/** Indexes all entries again, so that "check-out" is also found as "checkout". */
export const compoundsInSearch = 'INSERT OR IGNORE INTO searchChanges SELECT kind, entryID FROM searchPlaces;'

/** All words in the search index, with the number of entries that have them. */
export const termsInSearch = 'CREATE VIRTUAL TABLE searchTerms USING fts5vocab (searchWords, row);'

/** Makes machines and templates with "Wi-Fi" in their name available as "wifi", too. */
export const compoundsInNames = `
  UPDATE assets SET words = words || ' ' || folded(replace(name, '-', '')) WHERE name GLOB '*[^0-9 ]-[^0-9 ]*';
  UPDATE templates SET words = words || ' ' || folded(replace(title, '-', '')) WHERE title GLOB '*[^0-9 ]-[^0-9 ]*';
`
