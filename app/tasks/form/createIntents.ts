import type { IntentRecord } from '@/core/stavoraIntent.ts'
import { createListener } from '@/entries/form/createListener.ts'
import { createUrl, toolKeyOf } from '../formUrls.ts'
import { writableIn } from '../taskOffers.ts'

const types = new Map(
  Object.entries({
    create_task: 'TASK',
    create_walk: 'WALK',
    create_inspection: 'INSPECTION',
    create_repair: 'REPAIR',
    createRepair: 'REPAIR',
    create_guest: 'GUEST',
  }),
)

/** The kind of entry that is asked for; nothing where it isn't one of the family. */
function wanted({ type, infos }: IntentRecord): string | undefined {
  const kind = /^create_generic_(.+)/.exec(type)?.[1]
  return kind ? toolKeyOf(kind, infos.quorlID) && kind : types.get(type)
}

/** Leads whoever asks for an entry of the family to its form. */
export const createIntents = createListener({ wanted, writableIn, url: createUrl })
