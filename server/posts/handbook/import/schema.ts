/*
 * Builds the SQL for the tables of the wiki import, which hold the filters of a category, the
 * article that belongs to a wiki page, and the quorls that also list removed pages.
 */
import { searchTriggers } from '../../../search/searchTriggers.ts'

/**
 * `pageID` is unique only within a category, so two categories can import the same page as
 * separate articles. Deleting an article also deletes its row in `wikiPages`, and the next import
 * then treats the page as new.
 */
export const wikiSchema = `
  -- Filters for importing pages of the wiki into a category.
  CREATE TABLE wikiTags (
    categoryID INTEGER NOT NULL REFERENCES treeNodes ON DELETE CASCADE,
    tag TEXT NOT NULL,
    brand TEXT NOT NULL, -- '': all brands
    PRIMARY KEY (categoryID, tag, brand)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE wikiPages (
    articleID INTEGER PRIMARY KEY REFERENCES articles ON DELETE CASCADE,
    categoryID INTEGER NOT NULL REFERENCES treeNodes ON DELETE CASCADE, -- category of the import; users may have moved the article since
    pageID TEXT NOT NULL,
    digest TEXT NOT NULL, -- hash of the page's content in the wiki
    isInactive INTEGER NOT NULL DEFAULT 0, -- whether the page was removed from the wiki
    UNIQUE (categoryID, pageID)
  ) STRICT;

  -- Quorls whose handbook also lists pages that were removed from the wiki.
  CREATE TABLE showsInactive (quorlID INTEGER PRIMARY KEY REFERENCES quorls ON DELETE CASCADE) STRICT;
  ${searchTriggers('wikiPages', 'isInactive', row => `VALUES ('article', ${row}.articleID)`, ['change'])}
`
