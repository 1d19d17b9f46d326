import type { TagInputItem } from '@/core/people/recipients.ts'
import { templateCategories } from '@/core/org/trees.ts'
import { templates } from '@/entries/templates/templates.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import { activitySection } from '@/ui/activities/activitySection.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { FieldOption } from '@/ui/forms/formFields.ts'
import {
  selectFilterField,
  flagFilterField,
  treeFilterField,
  orderFilterField,
  periodFilterField,
  personFilterField,
  quorlFilterField,
  type FilterField,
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

/** The main filter: the user's own posts, all posts, or the archive. `personID` is the parameter for a colleague. */
const ownershipFilter = (personID: string, hasArchive?: boolean) =>
  selectFilterField({
    name: 'filter',
    label: lang.t('Which ones', 'tasks'),
    options: ({ filter = '' }) => ownershipOptions(filter, hasArchive),
    otherwise: '/mine',
    inSummary: 'always',
    also: (filter): FilterParams => (filter.startsWith(colleagueFilter) ? {} : { [personID]: '', groupID: '' }),
  })

function ownershipOptions(currentFilter: string, hasArchive?: boolean): FieldOption<string>[] {
  const options: FieldOption<string>[] = []
  // This option only exists while a colleague is selected in another filter.
  if (currentFilter.startsWith(colleagueFilter)) {
    options.push({ value: currentFilter, label: lang.t('By a colleague', 'news') })
  }
  options.push(
    { value: '/mine', label: lang.t('Mine', 'header') },
    { value: '/mine/byMe', label: lang.t('By me', 'tasks') },
    { value: '/mine/forMe', label: lang.t('For me', 'tasks') },
    { value: '/mine/withMe', label: lang.t('Observed', 'tasks') },
    { value: '/mine/commented', label: lang.t('Commented', 'news') },
  )
  if (!membership.isExternalUserInAllQuorls()) options.push({ value: '/all', label: lang.t('All', 'tasks') })
  if (hasArchive) options.push(...archiveOptions())
  return options
}

function archiveOptions(): FieldOption<string>[] {
  const inArchive = (part: string) => lang.labelled(lang.t('My archive', 'news'), part)
  return [
    { value: '/myArchive', label: lang.t('My archive', 'news') },
    { value: '/myArchive/byMe', label: inArchive(lang.t('By me', 'tasks')) },
    { value: '/myArchive/forMe', label: inArchive(lang.t('For me', 'tasks')) },
    { value: '/myArchive/withMe', label: inArchive(lang.t('Observed', 'tasks')) },
    { value: '/myArchive/commented', label: inArchive(lang.t('Commented', 'news')) },
    { value: '/unpublished', label: lang.t('Unpublished', 'news') },
  ]
}

/** Returns the main filter that fits the selected person or group. */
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

/** Returns the actions for several selected posts. The archive offers the way out of it instead of the way in. */
function selectionActions(kind: PostKind, { filter = '' }: FilterParams): SelectionAction<PostRecord>[] {
  const markUnread: SelectionAction<PostRecord> = {
    text: lang.t('Mark unread', 'news'),
    icon: mdiEmailMarkAsUnread,
    run: posts => markPosts(kind, 'markUnread', posts),
  }
  if (!postFormatOf(kind).hasArchive) return [markUnread]

  const isArchive = filter.startsWith('/myArchive')
  if (isArchive) {
    const takeOut = {
      text: lang.t('Unarchive', 'news'),
      icon: mdiArchiveArrowUpOutline,
      run: (posts: PostRecord[]) => unarchive(kind, posts),
    }
    return [takeOut, markUnread]
  }
  const archive = {
    text: lang.t('Archive', 'news'),
    icon: mdiArchiveArrowDownOutline,
    run: (posts: PostRecord[]) => markPosts(kind, 'archive', posts),
  }
  return [archive, markUnread]
}

export interface PostList extends ListDescription<PostRecord> {
  marks?: PostDescription['marks']
}

/** Describes the list of one kind of posts. */
export function postList(kind: PostKind): PostList {
  const description = postKinds[kind]()
  const { title, marks, menu } = description
  const { path, list } = postFormatOf(kind)
  return {
    title,
    marks,
    type: kind,
    url: `${path}.json`,
    items: list,
    key: ({ ID }) => String(ID),
    module: areas[kind].module,
    search: { listingObj: true },
    filters: filtersOf(kind, description),
    section: sectionOf,
    empty: lang.t('Nothing here yet.', 'news'),
    create: postOffers([kind]),
    several: texts => ({ name: ({ title }) => title, actions: selectionActions(kind, texts) }),
    menu: list => [...(menu?.(list) ?? []), ...postTemplates(kind)],
    rowHeight: 96,
  }
}

function filtersOf(kind: PostKind, description: PostDescription): FilterField[] {
  const { sorts, filters = [], person: personID = 'userID' } = description
  const { hasArchive, inSeconds } = postFormatOf(kind)
  const result = [ownershipFilter(personID, hasArchive)]
  if (hasArchive) result.push(flagFilterField({ name: 'unreadOnly', label: lang.t('Only unread', 'news') }))
  result.push(...filters)
  if (hasArchive && templates.templatesEnabled(kind)) {
    const tree = templateCategories.of(kind)
    result.push(
      treeFilterField({ name: 'templateCategoryID', label: lang.t('Category of the template', 'news'), tree }),
    )
  }
  result.push(
    orderFilterField({ label: lang.t('Sort', 'news'), options: sorts, otherwise: sorts[0]!.value }),
    quorlFilterField(areas[kind].module),
    periodFilterField({ inSeconds }),
    personFilterField({
      label: lang.t('Person or group', 'tasks'),
      names: [personID, 'groupID'],
      type: kind,
      also: personFilterParams,
    }),
  )
  return result
}

/** Returns the heading for a post in the list. Only lists that are sorted by time have headings. */
function sectionOf({ createTime, lastChange = 0, isPlanned }: PostRecord, { sort }: FilterParams): string {
  // No headings for scheduled posts: their rows show the dates.
  if (isPlanned) return ''
  if (sort === 'createTime') return activitySection({ timestamp: createTime })
  if (sort === 'lastAction') return activitySection({ timestamp: lastChange })
  return ''
}
