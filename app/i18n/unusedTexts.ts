import type { Section } from '@api/texts/catalog.ts'

const sorted = (...orders: string[]) => orders.flatMap(order => [`sort_${order}`, `sort_by_${order}`])

const ownLists = ['mine', 'myArchive'].flatMap(list => [
  `/${list}`,
  ...['byMe', 'withMe', 'forMe', 'commented'].map(whose => `/${list}/${whose}`),
])
const listPaths = ['/all', '/unpublished', ...ownLists]

/**
 * Texts that no screen uses at present, by section. Catalogs keep them, since lists, addresses and settings use these
 * keys. Those with a plural have the form "singular-|-plural".
 */
export const unusedTexts: Partial<Record<Section, string[]>> = {
  header: [
    'all',
    'mine',
    'byMe',
    'withMe',
    'forMe',
    'guest request',
    ...listPaths,
    // The same paths, escaped as a single segment of a URL.
    ...listPaths.map(path => path.replaceAll('/', '___2F')),
  ],
  home: [
    '%commentCount comments',
    'Activities',
    'Activitystream',
    'All',
    'Analytics',
    'Appointment',
    'Appointments',
    'Articles',
    'Calendar',
    'Calendars',
    'Cancel',
    'Dashboard',
    'Guest Requests',
    'Ideas',
    'Infos',
    'Inspection',
    'Memorize options',
    'Moments',
    'My bookmarks',
    'News',
    'Notifications',
    'Recipients',
    'Remind me',
    'Remind me...',
    'Repair order',
    'Repair orders',
    'Repairs',
    'Save',
    'Save draft',
    'Scan NFC',
    'Scan QR',
    'Tasks',
    'This box will not be shown again, if you save a post next time. To open it, you have to press the button again.',
    'This item was announced at some time but has now expired. See -show until- above for more information.',
    'This post is already being edited by another user at the moment. Do you want to edit it anyway? Warning! This may lead to version conflicts and/or loss of changes.',
    'Walkthrough',
    'daysn',
    'in',
    'never',
    'on',
  ],
  news: [
    ...sorted('lastAction', 'createTimeAsc', 'createTimeDesc', 'unreadFirst', 'comments'),
    'sort_rating',
    'Non public',
    'public',
    'Non public news can always be read by ',
    'release to refresh',
  ],
  rights: [
    'no access',
    'read only',
    'edit own appointments',
    'edit all appointments',
    'edit all appointments and calendaroptions.',
  ],
  search: [...sorted('relevance'), 'sort_by_time'],
  calendar: ['all day', 'edit calendar', 'noone', 'pull up to load more', 'subscribe calendars', 'weeks', 'years'],
  tasks: ['1 problem', 'Non public tasks can always be read by '],
  handbook: [...sorted('alphabetically', 'alphabeticallyDesc'), 'sort_articlesFirst', 'sort_categoriesFirst', 'Noone'],
  handover: ['Non public handover can always be read by '],
  admin: ['Api', 'Likers', 'You can organize your hotel based on certain groups.', 'edit', 'One user:-|-%count users:'],
  repairs: [
    'sort_by_createTime',
    'sort_by_location',
    'sort_by_priority',
    'Create repair order',
    'Non public repair orders can always be read by ',
  ],
  templates: ['Form of address'],
  dashboard: ['sort_state'],
  housekeeping: ['Set room vacant when they are cleaned before checkout on a departure day'],
}
