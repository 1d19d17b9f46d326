import type { SearchHit } from '../../api/tasks/search.ts'
import { inPieces } from '../core/aside/aside.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { escapeHtml } from '../core/requests/pages.ts'
import { itemOf, type Entry, type EntryPlace } from '../entries/entry.ts'
import { findKind } from '../entries/entryKinds.ts'
import { entryReader } from '../entries/openEntry.ts'
import type { Findable } from '../entries/searchable.ts'
import { excerptOf, mostRead } from './excerpt.ts'
import { peopleReader, type FoundPerson } from './people.ts'
import { findables } from './searchIndex.ts'
import type { TypedWord } from './words.ts'

/** What somebody found: an entry, or a person. */
export interface Found {
  /** Where the index has it. */
  place: EntryPlace
  entry?: Entry
  person?: FoundPerson
}

/** Opens what the index names, if it is in one of these quorls and this person may know of it. */
export function openerFor(db: Database, session: Session, quorlIDs: number[]) {
  const reader = entryReader(db, session)
  const findPerson = peopleReader(db, session.userID, quorlIDs)
  const opened = new Set<Entry>()
  return (place: EntryPlace): Found | undefined => {
    if (place.kind === 'user') {
      const person = findPerson(place.ID)
      return person && { place, person }
    }
    const dayID = findKind(place.kind)?.search?.dayToOpen?.(db, place) ?? place.dayID
    const entry = reader.find({ ...place, dayID })
    // A series opens the day that is on now, which may have been found for itself.
    if (!entry || opened.has(entry) || !quorlIDs.includes(entry.quorlID)) return undefined
    opened.add(entry)
    return { place, entry }
  }
}

const entriesOf = (found: Found[]) => found.flatMap(({ entry }) => entry ?? [])

/** The records that the list itself has. A search in one list finds entries of one kind. */
export const listRecordsOf = (db: Database, userID: number, found: Found[]): object[] =>
  findKind(found[0]?.place.kind ?? '')?.search?.listRecords?.(db, userID, entriesOf(found)) ?? []

/** A text can be as long as a book: others have their answers in between. */
export async function hitsOf(db: Database, found: Found[], typed: TypedWord[]): Promise<SearchHit[]> {
  const hits: SearchHit[] = []
  for await (const few of inPieces(found, 3)) hits.push(...describe(db, few, typed))
  return hits
}

function describe(db: Database, found: Found[], typed: TypedWord[]): SearchHit[] {
  const hits = new Map<Found, SearchHit>()
  for (const [kind, group] of Map.groupBy(found, ({ place }) => place.kind)) {
    const IDs = group.map(({ place }) => place.ID)
    const known = new Map(findables(db, kind, IDs, mostRead).map(one => [`${one.ID} ${one.dayID}`, one]))
    const fields = findKind(kind)?.search?.hitFields?.(db, entriesOf(group))
    group.forEach((one, at) => {
      const texts = known.get(`${one.place.ID} ${one.place.dayID}`)
      const excerpt = texts ? excerptWithPlace(texts, typed) : ''
      hits.set(one, { ...shown(one), excerpt, ...fields?.[at] })
    })
  }
  return found.map(one => hits.get(one)!)
}

/** Many repairs have the same title: their places tell them apart, also where the words stand far behind them. */
function excerptWithPlace({ codes, names, texts: [text = '', ...comments] }: Findable, typed: TypedWord[]): string {
  const excerpt = excerptOf([[...names, text].filter(Boolean).join(' · '), ...comments], typed)
  const place = escapeHtml(codes.find(code => /^[^#]/.test(code)) ?? '')
  // Room 7 isn't told by "17:30".
  const isTold = !place || ` ${excerpt.replace(/<.?b>/g, '')} `.includes(` ${place} `)
  return isTold ? excerpt : `${place} · ${excerpt.replace(/^… · /, '… ')}`
}

function shown({ entry, person }: Found): SearchHit {
  if (person) return { itemType: 'user', type: 'user', ID: person.ID, headline: person.name, quorlID: person.quorlID }
  const { title, createrID, createTime, quorlID } = entry!
  const item = itemOf(entry!)
  return {
    ...item,
    type: item.itemType,
    ID: item.itemID,
    headline: title,
    userID: createrID,
    timestamp: createTime,
    quorlID,
  }
}
