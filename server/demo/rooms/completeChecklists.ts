import { readChecklist } from '../../checklists/checklists.ts'
import { writeAnswer } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { entriesOf, labelsOf } from '../../operations/works/records.ts'

/** Answers the checklists of a work. `part` is the fraction of the items to answer, from the beginning. */
export function tickOff(db: Database, workID: number, userID: number, createTime: number, part = 1) {
  const entries = entriesOf(db, [workID])
  const labels = labelsOf(db, entries).map(({ entryID: ID, checklistID }) => ({ ID, checklistID }))
  const quests: { ID: number; entryID: number; assetID: unknown }[] = []
  for (const { ID: entryID, checklistID } of [...entries, ...labels]) {
    if (!checklistID) continue
    for (const { ID, questType, meta } of readChecklist(db, checklistID)!.quests) {
      if (questType !== 'headline') quests.push({ ID, entryID, assetID: meta.assetID })
    }
  }
  for (const { ID, entryID, assetID } of quests.slice(0, Math.round(quests.length * part))) {
    const reading = assetID ? lastReading(db, Number(assetID), createTime) : undefined
    writeAnswer(db, { kind: 'workGroup', ID: workID, dayID: entryID }, ID, {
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

/** Returns the last reading of a meter before this time. */
const lastReading = (db: Database, assetID: number, time: number) =>
  db.get<{ value: number }>(
    `SELECT value FROM assetMeasurements WHERE assetID = ? AND measurementTime <= ?
     ORDER BY measurementTime DESC LIMIT 1`,
    assetID,
    time,
  )
