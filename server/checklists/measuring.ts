import type { Quest, QuestAsset } from '../../api/tasks/checklists.ts'
import { metaOf } from '../../api/tasks/quests.ts'
import type { Database } from '../core/data/database.ts'
import { Refusal } from '../core/refusal.ts'
import { textsFor } from '../core/texts.ts'
import { unixNow } from '../core/time/time.ts'
import type { StoredChecklist } from './checklists.ts'
import type { ResponseRow } from './responses.ts'

/** What somebody read at a measuring point. */
export interface PointRead {
  assetID: number
  /** The point itself says which machine is read; any other means the one where somebody works. */
  isNamed: boolean
  /** Of a checklist that is there for one day only. */
  isOfDay?: boolean
  /** The answer, by which a corrected reading takes the place of the first one. */
  responseID: number
  quorlID: number
  userID: number
  /** Nothing when the answer was taken back. */
  value?: number
  time: number
}

/** Who writes a measuring point, and in which quorl. */
interface PointAuthor {
  userID: number
  quorlID: number
}

/** Who keeps the machines and their readings. */
export const measuring: {
  /** Gives what is odd about a reading, in words. */
  follow?: (db: Database, point: PointRead) => string | undefined
  /** What is read, or was read for an answer, in the place of a machine that was replaced by then. */
  heir?: (db: Database, assetID: number, time: number, responseID?: number) => QuestAsset | undefined
  /** A machine with a meter, if it belongs to the quorl and the author may read it. */
  find?: (db: Database, assetID: number, author: PointAuthor) => QuestAsset | undefined
} = {}

/** An item with the machine that it names, as the register knows it now. Refuses one that isn't to be found there. */
export function withAsset(db: Database, quest: Quest, author: PointAuthor): Quest {
  const { asset: named, ...others } = quest
  const { assetID: namedID, ...meta } = metaOf(quest)
  const assetID = Number(named?.ID ?? namedID ?? 0)
  if (!assetID) return { ...others, meta }
  const asset = measuring.find?.(db, assetID, author)
  if (asset) return { ...others, asset, meta: { ...meta, assetID: asset.ID } }
  const { t } = textsFor(db, author.userID)
  const name = String(named?.name ?? assetID)
  throw new Refusal(
    400,
    t('There is no meter “%name” here. Please choose another one.', 'checklist', { '%name': name }),
  )
}

/** A checklist as it is answered now, or was answered: what it says of machines may be older. */
export function withHeirs(db: Database, checklist: StoredChecklist, answers: ResponseRow[]): StoredChecklist {
  const quests = checklist.quests.map(quest => {
    if (!quest.asset) return quest
    const answer = answers.find(({ questID, state }) => questID === quest.ID && state !== 'unset')
    const asset = measuring.heir?.(db, Number(quest.asset.ID), answer?.createTime ?? unixNow(), answer?.ID)
    return asset ? { ...quest, asset } : quest
  })
  return { ...checklist, quests }
}
