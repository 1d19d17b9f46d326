import { quorls } from '@/core/house/quorls.ts'
import type { TagInputItem } from '@/core/house/recipients.ts'
import { roomLocations, type ChosenNode, type TreeQuestions } from '@/core/house/trees.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id, RecipientsJson } from '@api/common.ts'
import type { Names } from './formRequest.ts'

const node = (ID: Id, name = ''): ChosenNode => ({ type: 'category', ID, name, shortName: name })

/** Whoever isn't in the directory any more stays in the list: saving a form must not take anybody out of it. */
export function itemsOfPeople({ user = [], group = [] }: RecipientsJson = {}): TagInputItem[] {
  const unknown = lang.t('Unknown', 'tasks')
  return [
    ...group.map(ID => ({ type: 'group' as const, ID, name: quorls.getGroup(ID)?.name ?? unknown })),
    ...user.map(ID => ({ type: 'user' as const, ID, name: quorls.getUser(ID)?.name ?? unknown })),
  ]
}

interface Known {
  categoryID?: Id
  catName?: string
  locationID?: Id
  locName?: string
}

/** For an entry whose own names stand in where a tree isn't there, or not for this reader. */
export const namesFor = (tree: TreeQuestions | undefined, { catName, locName }: Known): Names => ({
  people: itemsOfPeople,
  category: id => (isRoot(tree, id) ? undefined : (tree?.getSearchInputValue(id) ?? node(id, catName))),
  location: id =>
    isRoot(roomLocations, id) ? undefined : (roomLocations.getSearchInputValue(id) ?? node(id, locName)),
})

/** The quorl itself is neither a kind nor a place. */
const isRoot = (tree: TreeQuestions | undefined, id: Id) => Number(tree?.find(id)?.level) === 1
