import { quorls, type GroupRecord, type QuorlMember, type QuorlRecord } from '@/core/org/quorls.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { foldSpellings } from '@/ui/search/words.ts'
import { wordStart, foldWords } from '@api/texts/words.ts'

/** Whether a member is active or listed under "Others". */
const isListed = (member: QuorlMember) => ['1', '2', '4'].includes(String(member.isActivated))
const isOther = (member: QuorlMember) => String(member.isActivated) === '2'
const hasLeft = (member: QuorlMember) => String(member.isActivated) === '0'

export type MemberSort = 'surname' | 'name' | 'position' | 'department' | 'lastLogin'

export interface MemberFilter {
  quorl?: QuorlRecord
  group?: GroupRecord
  /** Matches the beginning of any word in name, position or department. */
  search?: string
  /** Hotels that the user administers. There, the search also finds former members, so that they can be reactivated. */
  administered?: QuorlRecord[]
}

/** Returns the members of a group, of one hotel or of all `places`. A search also finds some former members. */
function collect(places: QuorlRecord[], { quorl, group, search, administered = [] }: MemberFilter): QuorlMember[] {
  if (group) {
    const groupMembers = quorls.getGroup2Users(group.ID).map(ID => quorls.getUser(ID, group.quorlID))
    return groupMembers.filter(member => member !== null).filter(isListed)
  }
  const membersOf = (hotels: QuorlRecord[]) => hotels.flatMap(({ users }) => Object.values(users))
  const formerMembers = search ? membersOf(administered).filter(hasLeft) : []
  const listedMembers = membersOf(quorl ? [quorl] : places).filter(isListed)
  // Somebody who left one hotel but works in another is listed as active: later entries replace earlier ones.
  const membersByID = new Map<string, QuorlMember>()
  for (const member of [...formerMembers, ...listedMembers]) membersByID.set(String(member.ID), member)
  return [...membersByID.values()]
}

/** Compares two texts for sorting. Empty texts come last. */
const byText = (a = '', b = '') => (a && b ? lang.compare(a, b) : Number(!a) - Number(!b))

const orders: Record<MemberSort, (a: QuorlMember, b: QuorlMember) => number> = {
  surname: (a, b) => byText(a.surName, b.surName) || byText(a.givenName, b.givenName),
  name: (a, b) => byText(a.name, b.name),
  position: (a, b) => byText(a.position, b.position),
  department: (a, b) => byText(a.department, b.department),
  lastLogin: (a, b) => Number(b.lastLogin ?? 0) - Number(a.lastLogin ?? 0),
}

/** Whether the member's texts contain all of these words. */
function matches(member: QuorlMember, words: string[]) {
  const texts = [member.name, member.givenName, member.surName, member.position, member.department].join(' ')
  const memberText = foldSpellings(texts)
  return words.every(word => memberText.includes(wordStart(word)))
}

/** Returns the members of these hotels, filtered and sorted. */
export function memberList(places: QuorlRecord[], filter: MemberFilter, sort: MemberSort): QuorlMember[] {
  const words = foldWords(filter.search ?? '')
  const sectionIndex = (member: QuorlMember) => sections.indexOf(memberSection(member))
  const members = collect(places, filter).filter(member => matches(member, words))
  return members.sort((a, b) => sectionIndex(a) - sectionIndex(b) || orders[sort](a, b))
}

const sections = ['Users', 'Others', 'Former'] as const
/** Returns the section of the list that contains this member. */
export function memberSection(member: QuorlMember): (typeof sections)[number] {
  if (hasLeft(member)) return 'Former'
  return isOther(member) ? 'Others' : 'Users'
}

/** Returns the user's public groups in a hotel. */
export const groupsIn = (quorl: QuorlRecord, userID: unknown): GroupRecord[] =>
  quorls
    .getUser2Groups(userID as number)
    .flatMap(id => quorl.groups[id] ?? [])
    .filter(group => sameId(group.isPublic, 1))
