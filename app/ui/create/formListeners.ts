import { rights } from '@/core/house/rights.ts'
import { router } from '@/core/pages/router.ts'
import type { IntentListener, IntentRecord } from '@/core/pages/stavoraIntent.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { DraftRecord } from '@api/entries/templates.ts'
import { confirmModal } from '../dialogs/confirmModal.ts'
import { errorHandler } from '../dialogs/errorHandler.ts'
import { chooseQuorl } from './createOffers.ts'

interface Writing<Kind> {
  /** The kind of entry that is asked for; nothing where others write it. */
  wanted(intent: IntentRecord): Kind | undefined
  /** Where the signed-in person may write it. */
  writableIn(kind: Kind): Id[]
  /** The address of its form. */
  url(kind: Kind, quorlID: Id, query: Record<string, string>): string
}

/** What is asked for without a place may go to any in which she may write it. */
async function chooseAmong(places: Id[], wanted?: Id): Promise<Id | undefined> {
  const fitting = wanted ? places.filter(ID => String(ID) === String(wanted)) : places
  if (fitting.length) return chooseQuorl(fitting)
  await confirmModal.tell({
    headline: lang.t('Action Failure', 'errorHandler'),
    text: lang.t('You are not allowed to write this here.', 'tasks'),
  })
  return undefined
}

/** Leads whoever asks for an entry to its form. */
export const createListener = <Kind>({ wanted, writableIn, url }: Writing<Kind>): IntentListener => ({
  match: intent => wanted(intent) !== undefined,
  async handle(intent) {
    const { id, infos } = intent
    const kind = wanted(intent)!
    const quorlID = await rights
      .ready()
      .then(() => chooseAmong(writableIn(kind), infos.quorlID))
      .catch(failure => void errorHandler.errorMessage(failure))
    if (quorlID === undefined) return intent.reject('cancel')
    const template = infos.useTemplateID ? { useTemplateID: String(infos.useTemplateID) } : undefined
    const failure = await router.push(url(kind, quorlID, { ...template, intentID: id }))
    if (failure) intent.reject('cancel')
  },
})

/** Leads whoever goes on with a draft to its form. Nothing as its address where others have the form. */
export const draftListener = (urlOf: (draft: DraftRecord) => string | undefined): IntentListener => ({
  match: ({ type, infos }) => type === 'editDraft' && urlOf(infos.draft as DraftRecord) !== undefined,
  handle(intent) {
    void router.push(urlOf(intent.infos.draft as DraftRecord)!)
    // The address names the draft, so that it survives a reload.
    intent.resolve(undefined)
  },
})
