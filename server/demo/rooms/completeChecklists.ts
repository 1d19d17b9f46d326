import { readChecklist } from '../../checklists/checklists.ts'
import { writeAnswer } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { entriesOf, labelsOf } from '../../operations/works/records.ts'

/** Answers the checklists of a work. `part` is the fraction of the items to answer, from the beginning. */
export function tickOff(db: Database, workID: number, userID: number, createTime: number, part = 1) {
  const entries = entriesOf(db, [workID])
  const labels = labelsOf(db, entries).map(({ entryID: ID, checklistID }) => ({ ID, checklistID }))
  const quests = [...entries, ...labels].flatMap(({ ID: dayID, checklistID }) =>
    (checklistID ? readChecklist(db, checklistID)!.quests : [])
      .filter(({ questType }) => questType !== 'headline')
      .map(quest => ({ ...quest, dayID })),
  )
  for (const { ID, dayID, meta } of quests.slice(0, Math.round(quests.length * part))) {
    const reading =
      meta.assetID &&
      db.get<{ value: number }>(
        `SELECT value FROM assetMeasurements WHERE assetID = ? AND measurementTime <= ?
         ORDER BY measurementTime DESC LIMIT 1`,
        Number(meta.assetID),
        createTime,
      )
    writeAnswer(db, { kind: 'workGroup', ID: workID, dayID }, ID, {
      userID,
      activeUserID: userID,
      state: 'done',
      response: reading ? String(reading.value) : null,
      comment: null,
      formerResponse: null,
      meta: null,
      createTime,
    })
  }
}
