import type { Locator, Page } from '@playwright/test'

/** A kind of entry that two users can edit at the same time, with the labels of its form. */
export interface Kind {
  /** SQL that prepares the hotel for this kind of entry. */
  setupSql?: string
  addressSql: string
  /** The label of the text field, if this kind of entry has one. */
  text?: string
  people: string
  /** A field with a single value: if both users change it, one of them wins. */
  valueField: (at: Page) => Locator
  valueOf: (count: number) => string
  /** The name of `valueField` in the question about an edit conflict. */
  conflictName: string
  /** SQL that returns the texts of all entries of this kind, without templates. */
  textsSql: string
  /**
   * Opens the form of this kind, if that is a dialog. The input of dialogs is stored neither on the device nor as a
   * draft.
   */
  openDialog?: (at: Page) => Promise<unknown>
}

const textField = (name: string) => (at: Page) => at.getByRole('textbox', { name, exact: true })
const timeField = (group: string) => (at: Page) =>
  at.getByRole('group', { name: group, exact: true }).getByRole('textbox', { name: 'Time' })
const timeOf = (count: number) => `${15 + Math.floor(count / 60)}:${String(count % 60).padStart(2, '0')}`

export const kinds: Record<string, Kind> = {
  news: {
    setupSql:
      'UPDATE posts SET readPublic = 1 WHERE ID = 1; INSERT INTO postRecipients (postID, groupID) VALUES (1, 1)',
    addressSql: "SELECT '/news/edit/1'",
    text: 'Text',
    people: 'Which groups?',
    valueField: textField('Title'),
    valueOf: count => `Title ${count}`,
    conflictName: 'Title',
    textsSql: "SELECT title || text FROM posts WHERE kind = 'news' AND isTemplate = 0",
  },
  article: {
    setupSql: `UPDATE articles SET readBase = 2 WHERE createrID = 2;
      INSERT INTO articlePeople (articleID, action, groupID) SELECT ID, 'read', 1 FROM articles WHERE createrID = 2`,
    addressSql: "SELECT '/handbooks/edit/' || ID FROM articles WHERE isTemplate = 0 AND createrID = 2 ORDER BY ID",
    text: 'Text',
    people: 'People and groups who can read',
    valueField: textField('Title'),
    valueOf: count => `Title ${count}`,
    conflictName: 'Title',
    textsSql: `SELECT articleVersions.title || text FROM articles
      JOIN articleVersions ON articleVersions.ID = coalesce(pendingID, currentID) WHERE isTemplate = 0`,
  },
  task: {
    addressSql: `SELECT '/tasks/edit/' || taskID || '/' || dayID FROM taskDays JOIN tasks ON tasks.ID = taskID
      WHERE type = 'TASK' AND repeatType = 'noRepeat' AND isDone = 0 AND isTemplate = 0 AND createrID = 2 ORDER BY taskID`,
    text: 'Anything else?',
    people: 'Who will do it?',
    valueField: timeField('Due'),
    valueOf: timeOf,
    conflictName: 'Due',
    textsSql: `SELECT title || text FROM taskDays JOIN taskVersions ON taskVersions.ID = taskDays.versionID
      JOIN tasks ON tasks.ID = taskID WHERE isTemplate = 0`,
  },
  appointment: {
    setupSql: "UPDATE appointmentVersions SET createrID = 2 WHERE title = 'Housekeeping: linen count'",
    addressSql: `SELECT '/calendar/edit/' || appointmentDays.taskID || '/' || dayID FROM appointmentDays
      JOIN appointmentVersions ON appointmentVersions.ID = versionID WHERE title = 'Housekeeping: linen count'`,
    text: 'Anything else?',
    people: 'People and groups',
    valueField: timeField('End'),
    valueOf: timeOf,
    conflictName: 'Start',
    textsSql: `SELECT title || text FROM appointmentDays
      JOIN appointmentVersions ON appointmentVersions.ID = versionID WHERE isTemplate = 0`,
  },
  category: {
    addressSql: "SELECT '/handbooks?categoryID=' || ID FROM treeNodes WHERE name = 'Reservation system'",
    people: 'People and groups who can read',
    valueField: textField('Name'),
    valueOf: count => `Name ${count}`,
    conflictName: 'Name',
    textsSql: 'SELECT name FROM treeNodes',
    async openDialog(at) {
      await at.getByRole('button', { name: 'More' }).first().click()
      await at.getByRole('menuitem', { name: 'Categories' }).click()
    },
  },
}
