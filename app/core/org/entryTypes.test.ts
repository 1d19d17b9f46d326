/*
 * Checks how entry records, area names, type names and links turn into routes and labels. One
 * hotel with one custom tool is installed in the shared `quorls` store first, because the lookups
 * read tools and hotel domains from there when they are called. The tables hold plain data and
 * call nothing themselves, so they can be built before that setup runs.
 */
import type { ItemRef } from '@api/entries/notifications.ts'
import { beforeAll, expect, test } from 'vitest'
import { getAreaURL, getItemURL, getTypeName, urlToAppLocation } from './entryTypes.ts'
import { buildDirectory, quorls } from './quorls.ts'

beforeAll(() => {
  // The key and `v2_tasks_type` differ on purpose: `entryType` matches either, while a
  // "taskIDMatchDbObject" record is matched by key alone.
  const tool = {
    key: 'lost',
    name: 'Lost things',
    productName: 'lost',
    v2_tasks_type: 'TOOL1',
    baseCtrl: '',
    titleDetail: 'Lost thing',
    titleListing: 'Lost things',
  }
  const quorl = {
    ID: 4,
    name: 'Harbour',
    products: [],
    subDomain: 'harbour',
    domain: 'hotels.example',
    tmTools: [tool],
  }
  quorls.set(buildDirectory({ quorls: [quorl], users: {}, groups: {}, quorl2user: {}, group2user: {} }))
})

/**
 * `itemID` wins over `ID`, so the first record opens 5 and not 9. For "quorl" records,
 * `actionTypes` is examined before the headline: "New backup" with "reject" leads to the user
 * page, not the backup page.
 */
const refs: [ItemRef, string][] = [
  [{ itemType: 'news', itemID: 5, ID: 9 }, '/news/detail/5'],
  [{ type: 'idea', id: '7' }, '/ideas/detail/7'],
  [{ itemType: 'handover', ID: 3, info: { guestComm: 1 } }, '/handover/detail/3/chat'],
  [{ itemType: 'taskEvent', itemID: 88, info: { taskID: 5, dayID: 9 } }, '/tasks/detail/5/9'],
  [{ itemType: 'REPAIR', taskID: 5, dayID: 9 }, '/repair/detail/5/9'],
  [{ itemType: 'TOOL1', taskID: 5, dayID: 9 }, '/tmTool/lost/detail/5/9'],
  [{ itemType: 'taskIDMatchDbObject', info: { type: 'lost', taskID: 5, dayID: 9 } }, '/tmTool/lost/detail/5/9'],
  [{ itemType: 'calendar', ID: 2 }, '/calendar'],
  [{ itemType: 'qvWorkGroup', ID: 2, basicSettingsType: 'ppm' }, '/ppm/detail/2'],
  [{ itemType: 'moment', ID: 2, actionTypes: ['addMoment'] }, '/home?type=Moments'],
  [{ itemType: 'moment', ID: 2, actionTypes: ['comment'] }, '/home?type=Moments&momentID=2'],
  [
    { itemType: 'quorl', quorlID: 4, headline: 'New backup', actionTypes: ['reject'] },
    '//harbour.hotels.example/#!/admin/user',
  ],
  [{ itemType: 'quorl', quorlID: 4, headline: 'Hello', actionTypes: [] }, ''],
  [{ itemType: 'greeting', userID: 6 }, '/user/detail/6'],
  [{ itemType: 'greeting' }, ''],
]
test.each(refs)('%j opens at %s', (ref, url) => expect(getItemURL(ref)).toBe(url))

test.each([
  ['tasks2', '/tasks'],
  ['guestRequest', '/guest'],
  ['lost', '/tmTool/lost'],
  ['analytics', '/analytics'],
  ['elsewhere', '/home'],
])('the list of the area %s is at %s', (area, url) => expect(getAreaURL(area)).toBe(url))

// A count of 0 is treated as 1, which makes "task" singular here.
test.each([
  ['task', 0, 'Task'],
  ['REPAIR_TEMPLATE', 2, 'Repair orders'],
  ['TOOL1', 1, 'Lost thing'],
  ['greeting', 1, ''],
])('the name of %s for %i entries is %s', (type, count, name) => expect(getTypeName(type, count)).toBe(name))

// An ID parameter counts only after a non-word character, so "categoryID=5" stays a list filter
// while "&ID=5" opens an entry. A missing `dayID` becomes 0. Without "#!/", a full address keeps
// its host and fails the patterns anchored at the start, hence false for the last link.
test.each([
  ['https://hotels.example/#!/news/show/12#currentItem', '/news/detail/12'],
  ['/user/show/6', '/user/detail/6'],
  ['/handbook/show/article-5', '/handbooks/detail/5'],
  ['/handbook/show/category-5', '/handbooks?categoryID=5'],
  ['/handbooks?categoryID=5', '/handbooks?categoryID=5'],
  ['/handovers?filter=my&ID=5', '/handover/detail/5'],
  ['/tasks?taskID=5&dayID=7', '/tasks/detail/5/7'],
  ['/repair?taskID=5', '/repair/detail/5/0'],
  ['/tmTool/lost?taskID=5', '/tmTool/lost/detail/5/0'],
  ['/ppm?workid=5', '/ppm/detail/5'],
  ['#!/handover/detail/5', '/handover/detail/5'],
  ['#!/assets/detail/5', '/assets/detail/5'],
  ['#!/housekeeping/overview?day=31.12.2026', '/housekeeping/overview?day=31.12.2026'],
  ['#!/settings/pushNotifications', '/settings/pushNotifications'],
  ['#!/admin/backup', false],
  ['#!/home?type=Moments&momentID=5', '/home?type=Moments&momentID=5'],
  ['#!/user?groupID=5', '/user?groupID=5'],
  ['/uploads/f/plan.pdf', false],
  ['https://elsewhere.example/news', false],
])('the link %s leads to %s', (link, url) => expect(urlToAppLocation(link)).toBe(url))
