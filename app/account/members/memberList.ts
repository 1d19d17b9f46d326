import { quorls, type GroupRecord, type QuorlMember, type QuorlRecord } from '@/core/house/quorls.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { foldSpellings } from '@/ui/search/words.ts'
import { beginning, foldWords } from '@api/texts/words.ts'

/** Active, or listed apart. */
const isListed = (member: QuorlMember) => ['1', '2', '4'].includes(String(member.isActivated))
const isOther = (member: QuorlMember) => String(member.isActivated) === '2'
const hasLeft = (member: QuorlMember) => String(member.isActivated) === '0'

export type MemberSort = 'surname' | 'name' | 'position' | 'department' | 'lastLogin'

export interface MemberFilter {
  quorl?: QuorlRecord
  group?: GroupRecord
  /** The beginning of any word of the name, the position or the department. */
  search?: string
  /** The quorls whose people the reader looks after: there she also finds by name who has left, to take her on again. */
  led?: QuorlRecord[]
}

function collect(places: QuorlRecord[], { quorl, group, search, led = [] }: MemberFilter): QuorlMember[] {
  if (group) {
    return quorls
      .getGroup2Users(group.ID)
      .flatMap(id => quorls.getUser(id, group.quorlID) ?? [])
      .filter(isListed)
  }
  const membersOf = (some: QuorlRecord[]) => some.flatMap(place => Object.values(place.users))
  const former = search ? membersOf(led).filter(hasLeft) : []
  // Whoever works on elsewhere counts as there.
  const members = [...former, ...membersOf(quorl ? [quorl] : places).filter(isListed)]
  return [...new Map(members.map(member => [String(member.ID), member])).values()]
}

/** Those without the text stand last. */
const byText = (a = '', b = '') => (a && b ? lang.compare(a, b) : Number(!a) - Number(!b))

const orders: Record<MemberSort, (a: QuorlMember, b: QuorlMember) => number> = {
  surname: (a, b) => byText(a.surName, b.surName) || byText(a.givenName, b.givenName),
  name: (a, b) => byText(a.name, b.name),
  position: (a, b) => byText(a.position, b.position),
  department: (a, b) => byText(a.department, b.department),
  lastLogin: (a, b) => Number(b.lastLogin ?? 0) - Number(a.lastLogin ?? 0),
}

function matches(member: QuorlMember, words: string[]) {
  const texts = [member.name, member.givenName, member.surName, member.position, member.department].join(' ')
  const own = foldSpellings(texts)
  return words.every(word => own.includes(beginning(word)))
}

/** The colleagues of these quorls as the list shows them. */
export function memberList(places: QuorlRecord[], filter: MemberFilter, sort: MemberSort): QuorlMember[] {
  const words = foldWords(filter.search ?? '')
  return collect(places, filter)
    .filter(member => matches(member, words))
    .sort((a, b) => sections.indexOf(memberSection(a)) - sections.indexOf(memberSection(b)) || orders[sort](a, b))
}

const sections = ['Users', 'Others', 'Former'] as const
export const memberSection = (member: QuorlMember): (typeof sections)[number] =>
  hasLeft(member) ? 'Former' : isOther(member) ? 'Others' : 'Users'

/** The public groups of a quorl that a person belongs to. */
export const groupsIn = (quorl: QuorlRecord, userID: unknown): GroupRecord[] =>
  quorls
    .getUser2Groups(userID as number)
    .flatMap(id => quorl.groups[id] ?? [])
    .filter(group => sameId(group.isPublic, 1))
