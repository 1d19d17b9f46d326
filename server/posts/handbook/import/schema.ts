import { followedBySearch } from '../../../search/followedBySearch.ts'

export const wikiSchema = `
  -- What was asked for when a category got pages of the wiki.
  CREATE TABLE wikiTags (
    categoryID INTEGER NOT NULL REFERENCES treeNodes ON DELETE CASCADE,
    tag TEXT NOT NULL,
    brand TEXT NOT NULL, -- '' for all
    PRIMARY KEY (categoryID, tag, brand)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE wikiPages (
    articleID INTEGER PRIMARY KEY REFERENCES articles ON DELETE CASCADE,
    categoryID INTEGER NOT NULL REFERENCES treeNodes ON DELETE CASCADE, -- it was imported into; people may have moved it
    pageID TEXT NOT NULL,
    digest TEXT NOT NULL, -- of what the wiki said
    isInactive INTEGER NOT NULL DEFAULT 0, -- the wiki no longer has it
    UNIQUE (categoryID, pageID)
  ) STRICT;

  -- Quorls whose handbook also lists what the wiki no longer has.
  CREATE TABLE showsInactive (quorlID INTEGER PRIMARY KEY REFERENCES quorls ON DELETE CASCADE) STRICT;
  ${followedBySearch('wikiPages', 'isInactive', row => `VALUES ('article', ${row}.articleID)`, ['change'])}
`
