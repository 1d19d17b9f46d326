import { rights } from '@/core/rights.ts'
import { router } from '@/core/router.ts'
import type { IntentListener, IntentRecord } from '@/core/stavoraIntent.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import { chooseQuorl } from '@/ui/create/createOffers.ts'
import type { Id } from '@api/common.ts'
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
function wantedType({ type, infos }: IntentRecord): string | undefined {
  const kind = /^create_generic_(.+)/.exec(type)?.[1]
  return kind ? toolKeyOf(kind, infos.quorlID) && kind : types.get(type)
}

/** One where she may write it. What is asked for without a place may go to any of them. */
async function placeFor(type: string, wanted?: Id): Promise<Id | undefined> {
  await rights.ready()
  const places = writableIn(type)
  const fitting = wanted ? places.filter(ID => String(ID) === String(wanted)) : places
  if (fitting.length) return chooseQuorl(fitting)
  await confirmModal.tell({
    headline: lang.t('Action Failure', 'errorHandler'),
    text: lang.t('You do not have the right to write this here.', 'tasks'),
  })
  return undefined
}

/** Leads whoever asks for an entry of the family to its form. */
export const createIntents: IntentListener = {
  match: intent => wantedType(intent) !== undefined,
  async handle(intent) {
    const { id, infos } = intent
    const type = wantedType(intent)!
    const quorlID = await placeFor(type, infos.quorlID).catch(failure => void errorHandler.errorMessage(failure))
    if (quorlID === undefined) return intent.reject('cancel')
    const template = infos.useTemplateID ? { useTemplateID: String(infos.useTemplateID) } : undefined
    const failure = await router.push(createUrl(type, quorlID, { ...template, intentID: id }))
    if (failure) intent.reject('cancel')
  },
}
