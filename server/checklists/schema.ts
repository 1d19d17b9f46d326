/** Several entries can share a checklist, such as the occurrences of a series. Each entry has its own answers. */
export const checklistsSchema = `
  CREATE TABLE checklists (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    createrID INTEGER REFERENCES users ON DELETE SET NULL,
    formerChecklistID INTEGER, -- the checklist that this one replaces
    keepsAnswers INTEGER NOT NULL DEFAULT 0, -- whether answers to the replaced checklist still count
    title TEXT NOT NULL DEFAULT '',
    mode TEXT NOT NULL CHECK (mode IN ('alone', 'each', 'cooperative')),
    flags TEXT NOT NULL DEFAULT '[]', -- JSON: strings
    fixedOrder INTEGER NOT NULL DEFAULT 0,
    questCount INTEGER NOT NULL DEFAULT 0 -- number of items, without subheadings
  ) STRICT;

  CREATE TABLE quests (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    checklistID INTEGER NOT NULL REFERENCES checklists ON DELETE CASCADE,
    formerQuestID INTEGER,
    pos INTEGER NOT NULL, -- position in the checklist, from 1
    quest TEXT NOT NULL,
    questType TEXT NOT NULL,
    response TEXT NOT NULL,
    meta TEXT NOT NULL DEFAULT '{}', -- JSON
    asset TEXT -- JSON
  ) STRICT;
  CREATE INDEX questsOfChecklist ON quests (checklistID, pos);

  -- The current answer to each checklist item. In mode "each", every recipient has their own.
  CREATE TABLE questResponses (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL, -- identifies, with the next two columns, the task, room or machine
    entryID INTEGER NOT NULL,
    dayID INTEGER NOT NULL,
    questID INTEGER NOT NULL REFERENCES quests ON DELETE CASCADE,
    userID INTEGER NOT NULL REFERENCES users,
    activeUserID INTEGER NOT NULL REFERENCES users,
    state TEXT NOT NULL,
    response TEXT,
    comment TEXT,
    createTime INTEGER NOT NULL,
    formerResponse TEXT, -- JSON
    meta TEXT -- JSON: the entry that was created from this answer
  ) STRICT;
  CREATE INDEX responsesOfEntry ON questResponses (kind, entryID, dayID, questID);
  CREATE INDEX responsesOfQuest ON questResponses (questID);
`

/** Indexes to find the entries that use a checklist. The server looks for them before it changes the checklist. */
export const indexChecklistUses = `
  CREATE INDEX versionsOfChecklist ON taskVersions (checklistID) WHERE checklistID IS NOT NULL;
  CREATE INDEX worksOfChecklist ON workEntries (checklistID) WHERE checklistID IS NOT NULL;
  CREATE INDEX labelsOfChecklist ON labelsOfEntries (checklistID) WHERE checklistID IS NOT NULL;
`
