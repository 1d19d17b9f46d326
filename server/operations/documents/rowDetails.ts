import { isHeadline } from '../../../api/tasks/quests.ts'
import type { WorkGroup } from '../../../api/operations/works/records.ts'
import type { Content, ContentText } from 'pdfmake/interfaces.js'
import { readChecklist, type StoredChecklist, type StoredQuest } from '../../checklists/checklists.ts'
import { withReplacedMachines } from '../../checklists/meters.ts'
import { loadAnswersOfAll, type ResponseRow } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import type { Texts } from '../../core/texts.ts'
import { plainText } from '../../entries/richText.ts'
import { createFormatter } from '../../core/org/formatter.ts'
import { questTitle } from '../../tasks/reading/quests.ts'
import { entriesOf, labelsOf } from '../works/records.ts'

const idsOf = (works: WorkGroup[]) => works.map(({ ID }) => Number(ID))

/** Returns the checklists of works for a PDF by work ID, with boxes to tick on paper. */
export function checklistsBelow(db: Database, works: WorkGroup[]): Map<number, Content[]> {
  const entries = entriesOf(db, idsOf(works))
  const labels = labelsOf(db, entries)
  const workIDs = new Map(entries.map(({ ID, workID }) => [ID, workID]))
  const answersByEntry = loadAnswersOfAll(
    db,
    'workGroup',
    entries.map(({ ID, workID }) => ({ ID: workID, dayID: ID })),
  )
  const loadedChecklists = new Map<number, StoredChecklist | undefined>()
  const contentByWork = new Map<number, Content[]>()

  // Each label can add another checklist to an entry.
  const checklistRefs = [...entries.map(({ ID, checklistID }) => ({ entryID: ID, checklistID })), ...labels]
  for (const { entryID, checklistID } of checklistRefs) {
    if (!checklistID) continue
    if (!loadedChecklists.has(checklistID)) loadedChecklists.set(checklistID, readChecklist(db, checklistID))
    const checklist = loadedChecklists.get(checklistID)
    if (!checklist?.quests.length) continue

    const workID = workIDs.get(entryID)!
    const answers = answersByEntry.get(`${workID} ${entryID}`) ?? []
    const { quests } = withReplacedMachines(db, checklist, answers)
    const content = contentByWork.get(workID) ?? []
    content.push({ text: printedItems(quests, answers) })
    contentByWork.set(workID, content)
  }
  return contentByWork
}

/** Returns the items of a checklist with a box before each: ticked, crossed or empty, depending on its answer. */
function printedItems(quests: StoredQuest[], answers: ResponseRow[]): ContentText[] {
  const boxes: Record<string, string> = { done: '☑', problem: '☒', skipped: '–' }
  const states = new Map(answers.map(({ questID, state }) => [questID, state]))
  return quests.map(quest => {
    // Spaces separate the item from the next one in the same line.
    const title = `${questTitle(quest)}   `
    if (isHeadline(quest)) return { text: title, bold: true }
    const box = boxes[states.get(quest.ID) ?? ''] ?? '☐'
    return { text: `${box}\u00A0${title}` }
  })
}

/** Returns the comments on works for a PDF by work ID. */
export function commentsBelow(
  db: Database,
  works: WorkGroup[],
  texts: Texts,
  timezone: string,
): Map<number, Content[]> {
  const rows = db.all<{ workID: number; createrID: number; text: string; contentType: string }>(
    `SELECT entryID AS workID, createrID, text, contentType FROM commentThreads JOIN comments ON threadID = commentThreads.ID
     WHERE kind = 'workGroup' AND entryID IN (SELECT value FROM json_each(?)) ORDER BY comments.ID`,
    JSON.stringify(idsOf(works)),
  )
  const formatter = createFormatter(db, { people: rows.map(({ createrID }) => createrID) }, texts, timezone)
  const contentByWork = new Map<number, Content[]>()
  for (const { workID, createrID, text, contentType } of rows) {
    const content = contentByWork.get(workID) ?? []
    const comment = contentType === 'text/html' ? plainText(text) : text
    content.push({ text: texts.labelled(formatter.person(createrID), comment) })
    contentByWork.set(workID, content)
  }
  return contentByWork
}
