import type { Locator, Page } from '@playwright/test'

/** What two people can change at the same time, and how its form names it. */
export interface Kind {
  /** What the hotel needs for it. */
  begin?: string
  address: string
  /** The label of its text, where it has one. */
  text?: string
  people: string
  /** What holds one value: there one of two changes wins. */
  value: (at: Page) => Locator
  valueOf: (count: number) => string
  /** As the question about it is called. */
  asked: string
  /** All words of all entries of its kind, hidden ones aside. */
  words: string
  /** In a form that is no page: neither the device nor a draft keeps what stands there. */
  open?: (at: Page) => Promise<unknown>
}

const field = (name: string) => (at: Page) => at.getByRole('textbox', { name, exact: true })
const clock = (group: string) => (at: Page) =>
  at.getByRole('group', { name: group, exact: true }).getByRole('textbox', { name: 'Time' })
const timeOf = (count: number) => `${15 + Math.floor(count / 60)}:${String(count % 60).padStart(2, '0')}`

export const kinds: Record<string, Kind> = {
  news: {
    begin: 'UPDATE posts SET readPublic = 1 WHERE ID = 1; INSERT INTO postRecipients (postID, groupID) VALUES (1, 1)',
    address: "SELECT '/news/edit/1'",
    text: 'Text',
    people: 'Which groups?',
    value: field('Title'),
    valueOf: count => `Title ${count}`,
    asked: 'Title',
    words: "SELECT title || text FROM posts WHERE kind = 'news' AND isTemplate = 0",
  },
  article: {
    begin: `UPDATE articles SET readBase = 2 WHERE createrID = 2;
      INSERT INTO articlePeople (articleID, action, groupID) SELECT ID, 'read', 1 FROM articles WHERE createrID = 2`,
    address: "SELECT '/handbooks/edit/' || ID FROM articles WHERE isTemplate = 0 AND createrID = 2 ORDER BY ID",
    text: 'Text',
    people: 'People and groups who read',
    value: field('Title'),
    valueOf: count => `Title ${count}`,
    asked: 'Title',
    words: `SELECT articleVersions.title || text FROM articles
      JOIN articleVersions ON articleVersions.ID = coalesce(pendingID, currentID) WHERE isTemplate = 0`,
  },
  task: {
    address: `SELECT '/tasks/edit/' || taskID || '/' || dayID FROM taskDays JOIN tasks ON tasks.ID = taskID
      WHERE type = 'TASK' AND repeatType = 'noRepeat' AND isDone = 0 AND isTemplate = 0 AND createrID = 2 ORDER BY taskID`,
    text: 'Anything else?',
    people: 'Who will do it?',
    value: clock('Due'),
    valueOf: timeOf,
    asked: 'Due',
    words: `SELECT title || text FROM taskDays JOIN taskVersions ON taskVersions.ID = taskDays.versionID
      JOIN tasks ON tasks.ID = taskID WHERE isTemplate = 0`,
  },
  appointment: {
    begin: "UPDATE appointmentVersions SET createrID = 2 WHERE title = 'Housekeeping: linen count'",
    address: `SELECT '/calendar/edit/' || appointmentDays.taskID || '/' || dayID FROM appointmentDays
      JOIN appointmentVersions ON appointmentVersions.ID = versionID WHERE title = 'Housekeeping: linen count'`,
    text: 'Anything else?',
    people: 'People and groups',
    value: clock('End'),
    valueOf: timeOf,
    asked: 'Start',
    words: `SELECT title || text FROM appointmentDays
      JOIN appointmentVersions ON appointmentVersions.ID = versionID WHERE isTemplate = 0`,
  },
  category: {
    address: "SELECT '/handbooks?categoryID=' || ID FROM treeNodes WHERE name = 'Reservation system'",
    people: 'People and groups who read',
    value: field('Name'),
    valueOf: count => `Name ${count}`,
    asked: 'Name',
    words: 'SELECT name FROM treeNodes',
    async open(at) {
      await at.getByRole('button', { name: 'More' }).first().click()
      await at.getByRole('menuitem', { name: 'Categories' }).click()
    },
  },
}
