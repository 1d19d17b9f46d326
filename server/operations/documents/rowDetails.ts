import { isHeadline } from '../../../api/tasks/quests.ts'
import type { WorkGroup } from '../../../api/operations/works/records.ts'
import type { Content, ContentText } from 'pdfmake/interfaces.js'
import { readChecklist } from '../../checklists/checklists.ts'
import { withReplacedMachines } from '../../checklists/meters.ts'
import { loadAnswersOfAll } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import type { Texts } from '../../core/texts.ts'
import { plainText } from '../../entries/richText.ts'
import { namesOf } from '../../core/org/names.ts'
import { questTitle } from '../../tasks/reading/quests.ts'
import { entriesOf, labelsOf } from '../works/records.ts'

const idsOf = (works: WorkGroup[]) => works.map(({ ID }) => Number(ID))

/** Returns the checklists of works for a PDF, with boxes to tick on paper. */
export function checklistsBelow(db: Database, works: WorkGroup[]): Map<number, Content[]> {
  const entries = entriesOf(db, idsOf(works))
  const workOf = new Map(entries.map(({ ID, workID }) => [ID, workID]))
  const labels = labelsOf(db, entries)
  const answers = loadAnswersOfAll(
    db,
    'workGroup',
    entries.map(({ ID, workID }) => ({ ID: workID, dayID: ID })),
  )
  const checklists = new Map<number, ReturnType<typeof readChecklist>>()
  const read = (ID: number) => {
    if (!checklists.has(ID)) checklists.set(ID, readChecklist(db, ID))
    return checklists.get(ID)
  }
  const marks: Record<string, string> = { done: '☑', problem: '☒', skipped: '–' }
  const contentByWork = new Map<number, Content[]>()
  const lists = [
    ...entries.map(({ ID: entryID, checklistID }) => ({ entryID, checklistID })),
    ...labels.map(({ entryID, checklistID }) => ({ entryID, checklistID })),
  ]
  for (const { entryID, checklistID } of lists) {
    const checklist = checklistID && read(checklistID)
    if (!checklist || !checklist.quests.length) continue
    const workID = workOf.get(entryID)!
    const rows = answers.get(`${workID} ${entryID}`) ?? []
    const { quests } = withReplacedMachines(db, checklist, rows)
    const stateOf = new Map(rows.map(({ questID, state }) => [questID, state]))
    const items = quests.map((quest): ContentText =>
      isHeadline(quest)
        ? { text: `${questTitle(quest)}   `, bold: true }
        : { text: `${marks[stateOf.get(quest.ID) ?? ''] ?? '☐'}\u00A0${questTitle(quest)}   ` },
    )
    contentByWork.set(workID, [...(contentByWork.get(workID) ?? []), { text: items }])
  }
  return contentByWork
}

/** Returns the comments on works for a PDF. */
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
  const names = namesOf(db, { people: rows.map(({ createrID }) => createrID) }, texts, timezone)
  const contentByWork = Map.groupBy(rows, ({ workID }) => workID)
  return new Map(
    [...contentByWork].map(([workID, comments]) => [
      workID,
      comments.map(({ createrID, text, contentType }) => ({
        text: texts.labelled(names.person(createrID), contentType === 'text/html' ? plainText(text) : text),
      })),
    ]),
  )
}
