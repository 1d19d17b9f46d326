import type { TagInputItem } from '@/core/people/recipients.ts'
import { templateCategories } from '@/core/org/trees.ts'
import { templates } from '@/entries/templates/templates.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import { activitySection } from '@/ui/activities/activitySection.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import {
  selectFilterField,
  flagFilterField,
  treeFilterField,
  orderFilterField,
  periodFilterField,
  personFilterField,
  quorlFilterField,
  type FilterParams,
} from '@/ui/list/filterFields.ts'
import type { ListDescription, SelectionAction } from '@/ui/list/listDescription.ts'
import { areas } from '@api/org/entryTypes.ts'
import { postFormatOf, type PostKind, type PostRecord } from '@api/posts/posts.ts'
import { mdiArchiveArrowDownOutline, mdiArchiveArrowUpOutline, mdiEmailMarkAsUnread } from '@mdi/js'
import { markPosts } from './postActions.ts'
import { postKinds, type PostDescription } from './postKinds.ts'
import { postOffers } from './postOffers.ts'
import { postTemplates } from './postTemplates.ts'

/** Filter for the posts of a colleague. Without a second part, it includes all posts in which they are involved. */
const colleagueFilter = '/otherUser'

const inArchive = (part: string) => lang.labelled(lang.t('My archive', 'news'), part)

const ownershipFilter = (personID: string, hasArchive?: boolean) =>
  selectFilterField({
    name: 'filter',
    label: lang.t('Which ones', 'tasks'),
    options: ({ filter = '' }) => [
      ...(filter.startsWith(colleagueFilter) ? [{ value: filter, label: lang.t('By a colleague', 'news') }] : []),
      { value: '/mine', label: lang.t('Mine', 'header') },
      { value: '/mine/byMe', label: lang.t('By me', 'tasks') },
      { value: '/mine/forMe', label: lang.t('For me', 'tasks') },
      { value: '/mine/withMe', label: lang.t('Observed', 'tasks') },
      { value: '/mine/commented', label: lang.t('Commented', 'news') },
      ...(membership.isExternalUserInAllQuorls() ? [] : [{ value: '/all', label: lang.t('All', 'tasks') }]),
      ...(hasArchive
        ? [
            { value: '/myArchive', label: lang.t('My archive', 'news') },
            { value: '/myArchive/byMe', label: inArchive(lang.t('By me', 'tasks')) },
            { value: '/myArchive/forMe', label: inArchive(lang.t('For me', 'tasks')) },
            { value: '/myArchive/withMe', label: inArchive(lang.t('Observed', 'tasks')) },
            { value: '/myArchive/commented', label: inArchive(lang.t('Commented', 'news')) },
            { value: '/unpublished', label: lang.t('Unpublished', 'news') },
          ]
        : []),
    ],
    otherwise: '/mine',
    inSummary: 'always',
    also: (filter): FilterParams => (filter.startsWith(colleagueFilter) ? {} : { [personID]: '', groupID: '' }),
  })

const personFilterParams = (item: TagInputItem | undefined, { filter = '' }: FilterParams): FilterParams => {
  if (item?.type === 'user') return { filter: `${colleagueFilter}/byMe` }
  return filter.startsWith(colleagueFilter) ? { filter: '/mine' } : {}
}

/** Takes posts out of the user's archive. Posts that have ended for everybody stay there. */
async function unarchive(kind: PostKind, posts: PostRecord[]) {
  const restorable = posts.filter(({ hasEnded }) => !hasEnded)
  if (restorable.length) await markPosts(kind, 'unarchive', restorable)
  if (restorable.length === posts.length) return
  await confirmModal.showMessage({
    headline: lang.t('Unarchive', 'news'),
    text: lang.t('Posts that ended automatically stay in the archive.', 'news'),
  })
}

/**
 * Returns the actions for several selected posts: archive them or take them out of the archive, and mark them as
 * unread.
 */
const several = (kind: PostKind, { filter = '' }: FilterParams): SelectionAction<PostRecord>[] => [
  ...(!postFormatOf(kind).hasArchive
    ? []
    : filter.startsWith('/myArchive')
      ? [
          {
            text: lang.t('Unarchive', 'news'),
            icon: mdiArchiveArrowUpOutline,
            run: (posts: PostRecord[]) => unarchive(kind, posts),
          },
        ]
      : [
          {
            text: lang.t('Archive', 'news'),
            icon: mdiArchiveArrowDownOutline,
            run: (posts: PostRecord[]) => markPosts(kind, 'archive', posts),
          },
        ]),
  {
    text: lang.t('Mark unread', 'news'),
    icon: mdiEmailMarkAsUnread,
    run: posts => markPosts(kind, 'markUnread', posts),
  },
]

export interface PostList extends ListDescription<PostRecord> {
  marks?: PostDescription['marks']
}

export function postList(kind: PostKind): PostList {
  const { title, sorts, filters = [], person: personID = 'userID', marks, menu } = postKinds[kind]()
  const { path, list, hasArchive, inSeconds } = postFormatOf(kind)
  return {
    title,
    marks,
    type: kind,
    url: `${path}.json`,
    items: list,
    key: ({ ID }) => String(ID),
    module: areas[kind].module,
    search: { listingObj: true },
    filters: [
      ownershipFilter(personID, hasArchive),
      ...(hasArchive ? [flagFilterField({ name: 'unreadOnly', label: lang.t('Only unread', 'news') })] : []),
      ...filters,
      ...(hasArchive && templates.templatesEnabled(kind)
        ? [
            treeFilterField({
              name: 'templateCategoryID',
              label: lang.t('Category of the template', 'news'),
              tree: templateCategories.of(kind),
            }),
          ]
        : []),
      orderFilterField({ label: lang.t('Sort', 'news'), options: sorts, otherwise: sorts[0]!.value }),
      quorlFilterField(areas[kind].module),
      periodFilterField({ inSeconds }),
      personFilterField({
        label: lang.t('Person or group', 'tasks'),
        names: [personID, 'groupID'],
        type: kind,
        also: personFilterParams,
      }),
    ],
    section: ({ createTime, lastChange = 0, isPlanned }, { sort }) => {
      // No headings for scheduled posts: their rows show the dates.
      if (isPlanned) return ''
      if (sort === 'createTime') return activitySection({ timestamp: createTime })
      return sort === 'lastAction' ? activitySection({ timestamp: lastChange }) : ''
    },
    empty: lang.t('Nothing has been written here yet.', 'news'),
    create: postOffers([kind]),
    several: texts => ({ name: ({ title }) => title, actions: several(kind, texts) }),
    menu: list => [...(menu?.(list) ?? []), ...postTemplates(kind)],
    rowHeight: 96,
  }
}
