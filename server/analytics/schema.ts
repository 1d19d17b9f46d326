import { enableProductsSql } from '../core/data/enableProductsSql.ts'

/** Tables for clusters: hotels that are analysed together, and who may see which of their metrics. */
export const analyticsAreasTables = `
  CREATE TABLE analyticsAreas (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    name TEXT NOT NULL,
    createrID INTEGER REFERENCES users ON DELETE SET NULL
  ) STRICT;
  CREATE TABLE analyticsAreaQuorls (
    areaID INTEGER NOT NULL REFERENCES analyticsAreas ON DELETE CASCADE,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    PRIMARY KEY (areaID, quorlID)
  ) STRICT, WITHOUT ROWID;
  CREATE TABLE analyticsAreaPeople (
    areaID INTEGER NOT NULL REFERENCES analyticsAreas ON DELETE CASCADE,
    userID INTEGER REFERENCES users ON DELETE CASCADE,
    groupID INTEGER REFERENCES groups ON DELETE CASCADE,
    tools TEXT NOT NULL -- JSON
  ) STRICT;
  CREATE UNIQUE INDEX peopleOfArea ON analyticsAreaPeople (areaID, userID, groupID);
  CREATE INDEX areasOfPerson ON analyticsAreaPeople (userID) WHERE userID IS NOT NULL;
  CREATE INDEX areasOfGroup ON analyticsAreaPeople (groupID) WHERE groupID IS NOT NULL;
`

/** Enables analytics in hotels that were created before it existed. */
export const addAnalyticsProducts = enableProductsSql(['analytics', 'tmStatDiags', 'reports'])
