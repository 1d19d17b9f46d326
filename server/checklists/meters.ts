import type { Quest, QuestAsset } from '../../api/tasks/checklists.ts'
import { metaOf } from '../../api/tasks/quests.ts'
import type { Database } from '../core/data/database.ts'
import { HttpError } from '../core/httpError.ts'
import { textsFor } from '../core/texts.ts'
import { unixNow } from '../core/time/time.ts'
import type { StoredChecklist } from './checklists.ts'
import type { ResponseRow } from './responses.ts'

/** A meter reading that a user has entered in a checklist. */
export interface MeterReading {
  assetID: number
  /** Whether the item names its machine. Otherwise the machine is the one that the work is about. */
  isNamed: boolean
  /** Whether the checklist is answered on one date only. */
  isForOneDate?: boolean
  /** ID of the answer. A corrected reading replaces the previous one of the same answer. */
  responseID: number
  quorlID: number
  userID: number
  /** Undefined if the answer was revoked. */
  value?: number
  time: number
}

/** The user who edits a measuring point of a checklist, and the hotel to which it belongs. */
interface PointAuthor {
  userID: number
  quorlID: number
}

/** Access to machines and their readings, injected by `operations/`: `checklists/` must not import from there. */
export const meterAccess: {
  /** Stores a reading, and returns a warning if the value is unusual. */
  storeAnsweredReading?: (db: Database, point: MeterReading) => string | undefined
  /** Returns the machine that has replaced this one: the current machine, or the one at the time of an answer. */
  findSuccessor?: (db: Database, assetID: number, time: number, responseID?: number) => QuestAsset | undefined
  /** Returns a machine with a meter, if it belongs to the hotel and the author may read it. */
  findMeter?: (db: Database, assetID: number, author: PointAuthor) => QuestAsset | undefined
} = {}

/** Returns a checklist item with the current data of its machine. Throws if there is no such meter. */
export function withCurrentAsset(db: Database, quest: Quest, author: PointAuthor): Quest {
  const { asset: chosenAsset, ...questWithoutAsset } = quest
  const { assetID: idInMeta, ...metaWithoutAsset } = metaOf(quest)
  const assetID = Number(chosenAsset?.ID ?? idInMeta ?? 0)
  if (!assetID) return { ...questWithoutAsset, meta: metaWithoutAsset }

  const currentAsset = meterAccess.findMeter?.(db, assetID, author)
  if (!currentAsset) {
    const { t } = textsFor(db, author.userID)
    const name = String(chosenAsset?.name ?? assetID)
    throw new HttpError(
      400,
      t('There is no meter “%name” here. Please choose another one.', 'checklist', { '%name': name }),
    )
  }
  const meta = { ...metaWithoutAsset, assetID: currentAsset.ID }
  return { ...questWithoutAsset, asset: currentAsset, meta }
}

/**
 * Replaces the machines in a checklist that have been exchanged since it was created. An answered item keeps the
 * machine that was in place at the time of its answer.
 */
export function withReplacedMachines(
  db: Database,
  checklist: StoredChecklist,
  answers: ResponseRow[],
): StoredChecklist {
  const quests = checklist.quests.map(quest => {
    if (!quest.asset) return quest
    const answer = answers.find(({ questID, state }) => questID === quest.ID && state !== 'unset')
    const asset = meterAccess.findSuccessor?.(db, Number(quest.asset.ID), answer?.createTime ?? unixNow(), answer?.ID)
    return asset ? { ...quest, asset } : quest
  })
  return { ...checklist, quests }
}
