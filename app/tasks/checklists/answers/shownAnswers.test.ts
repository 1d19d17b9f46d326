/*
 * Checks how loaded, confirmed, queued and doubted answers merge into the one answer that a viewer
 * sees for an item, and what the counts and the latest answer time make of it. Small builders
 * create a checklist, its loaded answers and queued ones. The tests spread local answers over
 * `noLocalAnswers` and mostly read the result through `answerLookup()`. Both sources are passed as
 * plain arguments, so no store or server is involved.
 */
import type { Quest, QuestResponse, QuestState } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import { noLocalAnswers, checklistKey, confirm, type LocalAnswers } from './localAnswers.ts'
import type { ChecklistApi } from '../checklistApi.ts'
import { answerLookup, countAnswers, answerSummary, isNewer, latestAnswerTime } from './shownAnswers.ts'

/**
 * The order matters: expected states are listed in it, and tests pick items by index. Item 4 has
 * replaced item 40, so answers to 40 must appear there.
 */
const quests: Quest[] = [
  { ID: 1, questType: 'headline', response: 'none' },
  { ID: 2, questType: 'quest', response: 'none' },
  { ID: 3, questType: 'quest', response: 'required' },
  { ID: 4, questType: 'quest', response: 'optional', formerQuestID: 40 },
]
const subject = { taskID: 1 }
/**
 * Must match the key that `currentAnswers()` derives from the `apiBase` and `subject` in `api()`,
 * or local answers are ignored.
 */
const place = checklistKey('tm2/checklists', subject)

const response = (questID: number, state: QuestState, createTime: number, userID = 5) =>
  ({ questID, state, createTime, userID, activeUserID: userID }) as QuestResponse

function api(responses: QuestResponse[], fields: Partial<ChecklistApi> = {}, mode = 'cooperative'): ChecklistApi {
  const checklist = { quests, mode } as ChecklistApi['checklist']
  return { apiBase: 'tm2/checklists', subject, checklist, responses, recipients: {}, ...fields }
}
/**
 * Without a `responseTime`, the answer is queued but not marked as waiting.
 */
const waits = (questID: number, state: QuestState, createTime = 200, userID = 5) => ({
  key: '',
  place,
  apiBase: '',
  request: { ...response(questID, state, createTime, userID), checklistID: 1, item: {}, latestResponseCreateTime: 0 },
})
/**
 * The viewer only matters in the mode "each", where answers are stored by item and user.
 */
const states = (checklist: ChecklistApi, local: Partial<LocalAnswers> = {}, viewer = 5) =>
  quests.map(answerLookup(checklist, { ...noLocalAnswers, ...local } as LocalAnswers, viewer)).map(({ state }) => state)

// The subheading itself stays "unset", because its answer is passed on to the items below: item 2
// keeps its "problem", item 3 needs a value, and only item 4 becomes "done". In the rows with
// `taken`, the time 150 wins against a loaded 100, but loses against 200.
it.each<[string, QuestResponse[], Partial<LocalAnswers>, QuestState[]]>([
  ['as loaded', [response(2, 'done', 100)], {}, ['unset', 'done', 'unset', 'unset']],
  [
    'queued answers override loaded ones',
    [response(2, 'done', 100)],
    { waiting: [waits(2, 'unset'), waits(3, 'done')] },
    ['unset', 'unset', 'done', 'unset'],
  ],
  [
    'checking a subheading answers all items that need only a tap',
    [response(2, 'problem', 100)],
    { waiting: [waits(1, 'done')] },
    ['unset', 'problem', 'unset', 'done'],
  ],
  ['an item that was edited since', [], { waiting: [waits(40, 'process')] }, ['unset', 'unset', 'unset', 'process']],
  [
    'an entry that was loaded before the server confirmed the answer',
    [response(2, 'done', 100)],
    { taken: [{ place, response: response(2, 'skipped', 150) }] },
    ['unset', 'skipped', 'unset', 'unset'],
  ],
  [
    "a colleague's later answer",
    [response(2, 'done', 200, 7)],
    { taken: [{ place, response: response(2, 'skipped', 150) }] },
    ['unset', 'done', 'unset', 'unset'],
  ],
  [
    'another occurrence',
    [],
    { waiting: [{ ...waits(2, 'done'), place: 'other' }] },
    ['unset', 'unset', 'unset', 'unset'],
  ],
])('shows the answers: %s', (_, read, local, expected) => {
  expect(states(api(read), local)).toEqual(expected)
})

it('of two answers in the same second, the one that replaced the other is newer', () => {
  // Both times are 100, so only `formerResponse` can decide the order.
  const first = response(2, 'done', 100)
  const second = { ...response(2, 'unset', 100), formerResponse: first }
  expect([isNewer({ response: second }, first), isNewer({ response: first }, second)]).toEqual([true, false])
})

it('shows the last of several notes, which all have the time of their answer', () => {
  const notes = [null, 'Drips', 'Drips a lot'].map(comment => ({ ...response(2, 'problem', 100), comment }))
  // `slice(1)` shifts the index, so `notes[at]` is the predecessor of each note. The last note
  // names "Drips" as its predecessor, not the loaded answer without a note, so the link to that
  // one comes from the earlier confirmation.
  const local = notes
    .slice(1)
    .map((note, at) => ({ ...note, formerResponse: notes[at]! }))
    .reduce((before, note) => confirm(before, waits(2, 'problem', 100), [note]), noLocalAnswers)
  expect(answerLookup(api([notes[0]!]), local, 5)(quests[1]!).comment).toBe('Drips a lot')
})

it('shows the current follow-up entry of an answer, also to the user who created it', () => {
  const problem = response(2, 'problem', 100)
  const link = { meta: { itemType: 'repair' as const, itemID: 7 }, formerResponse: problem }
  const followUp = (stateString: string) => {
    const value = { taskID: 7, stateString }
    return { type: 'tmEvent' as const, value }
  }
  // Differs from `problem` only in its additions, not in state, text or time. If `problem` is
  // loaded, the confirmed answer counts as its replacement. If the loaded answer has the same
  // `meta`, it wins, with its current `item` or none.
  const created: QuestResponse = { ...problem, ...link, item: followUp('pending') }
  const local = confirm(noLocalAnswers, waits(2, 'problem', 100), [created])
  const shownItem = (loaded: QuestResponse) => answerLookup(api([loaded]), local, 5)(quests[1]!).item
  expect(shownItem(problem)).toEqual(followUp('pending'))
  expect(shownItem({ ...created, item: followUp('done') })).toEqual(followUp('done'))
  expect(shownItem({ ...created, item: undefined })).toBeUndefined()
})

it.each([
  ['a recipient sees their own answer', 5, 'unset'],
  ['another recipient sees theirs', 6, 'done'],
  ['other viewers see that some have done it', 9, 'partial'],
])('if each recipient answers, %s', (_, viewer, expected) => {
  const recipients = { 5: { roles: ['recipient' as const] }, 6: { roles: ['recipient' as const] }, 9: { roles: [] } }
  // User 6 is one of two recipients, so viewer 9 sees 1 of 2 as "partial". The queued answer of
  // user 5 below makes it 2 of 2, hence "done".
  const checklist = api([response(2, 'done', 100, 6)], { recipients }, 'each')
  expect(states(checklist, {}, viewer)[1]).toBe(expected)
  expect(states(checklist, { waiting: [waits(2, 'done')] }, 9)[1]).toBe('done')
})

it('a viewer who revokes an accidental answer sees the progress of the recipients again', () => {
  const recipients = { 5: { roles: ['recipient' as const] }, 6: { roles: ['recipient' as const] } }
  // An own answer hides the progress unless it is empty: "unset" without text, note, files or
  // follow-up entry.
  const shownState = (own: QuestResponse) =>
    states(api([response(2, 'done', 100, 6), own], { recipients }, 'each'), {}, 9)[1]
  const revoked = response(2, 'unset', 200, 9)
  expect([shownState(response(2, 'done', 200, 9)), shownState(revoked)]).toEqual(['done', 'partial'])
  // The text stays in its field, so that another tap saves it again.
  expect(shownState({ ...revoked, response: 'Drips' })).toBe('unset')
})

it('counts items without subheadings; items in progress count as answered', () => {
  const checklist = api([response(2, 'process', 100), response(3, 'problem', 100)])
  expect(countAnswers(quests, answerLookup(checklist, noLocalAnswers, 5))).toEqual({
    quests: 3,
    open: 1,
    done: 0,
    problem: 1,
    skipped: 0,
    process: 1,
  })
})

it('an implausible reading leaves its item open until it is answered otherwise', () => {
  // `former` has the format of `answerSummary()`. Only "done 900" matches it, so item 3 counts as
  // open along with 2 and 4. With "done 950" or "skipped", the doubt is dropped and 2 items remain
  // open.
  const doubts = [{ place, questID: 3, userID: 5, text: '12', reason: 'Too little', former: 'done 900' }]
  const open = (state: QuestState, read?: string) => {
    const checklist = api([{ ...response(3, state, 100), response: read }])
    return countAnswers(quests, answerLookup(checklist, { ...noLocalAnswers, doubts }, 5)).open
  }
  expect([open('done', '900'), open('done', '950'), open('skipped')]).toEqual([3, 2, 2])
})

it('shows an implausible reading also to users without an answer of their own', () => {
  const recipients = {
    5: { roles: ['recipient'] },
    6: { roles: ['recipient'] },
  } as unknown as ChecklistApi['recipients']
  const checklist = api([response(3, 'done', 100)], { recipients }, 'each')
  // This "partial" is computed and has no `activeUserID`, so its summary equals that of no answer.
  // Otherwise the doubt of user 7, who has no stored answer, would never match.
  const before = answerLookup(checklist, noLocalAnswers, 7)(quests[2]!)
  expect(before.state).toBe('partial')
  const doubts = [{ place, questID: 3, userID: 7, text: '12', reason: 'Too little', former: answerSummary(before) }]
  const shown = (waiting: LocalAnswers['waiting']) =>
    answerLookup(checklist, { ...noLocalAnswers, doubts, waiting }, 7)(quests[2]!).doubt?.text
  // A note or a photo alone doesn't count as an answer.
  expect([shown([]), shown([waits(3, 'unset', 200, 7)])]).toEqual(['12', '12'])
})

it('the latest answer time ignores queued answers', () => {
  // Without server answers the maximum is 0, which becomes "unset". The queued time 200 must not
  // show up in either case.
  expect(latestAnswerTime(api([]), { ...noLocalAnswers, waiting: [waits(2, 'done')] })).toBe('unset')
  expect(latestAnswerTime(api([response(2, 'done', 100)]), { ...noLocalAnswers, waiting: [waits(3, 'done')] })).toBe(
    100,
  )
})
