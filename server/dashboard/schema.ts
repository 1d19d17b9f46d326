import { enableProductsSql } from '../core/data/enableProductsSql.ts'

/** Tables for dashboards and their modules. */
export const boardsTables = `
  CREATE TABLE boards (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    boardType TEXT NOT NULL,
    columns TEXT NOT NULL DEFAULT '[[],[],[]]', -- JSON: IDs of the modules in each column, from top to bottom
    isArranged INTEGER NOT NULL DEFAULT 0, -- 0 until the user edits the dashboard; its modules then depend on their rights
    UNIQUE (userID, boardType)
  ) STRICT;
  CREATE TABLE boardModules (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    boardID INTEGER NOT NULL REFERENCES boards ON DELETE CASCADE,
    settings TEXT NOT NULL -- JSON
  ) STRICT;
  CREATE INDEX modulesOfBoard ON boardModules (boardID);
`

export const addDashboardProducts = enableProductsSql(['dashboard', 'dashboardMobile'])

/** Migration for modules that compare the last 30 days with the 30 days before: one day was counted in both periods. */
export const fixComparedDays = `
  UPDATE boardModules SET settings = replace(settings, '"rangeCompare":"-60_-30"', '"rangeCompare":"-61_-31"')
  WHERE instr(settings, '"range":"-30_0"')`
