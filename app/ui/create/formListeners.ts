import { rights } from '@/core/org/rights.ts'
import { router } from '@/core/pages/router.ts'
import type { IntentListener, IntentRecord } from '@/core/pages/stavoraIntent.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { DraftRecord } from '@api/entries/templates.ts'
import { confirmModal } from '../dialogs/confirmModal.ts'
import { errorHandler } from '../dialogs/errorHandler.ts'
import { chooseQuorl } from './createOffers.ts'

interface FormListenerOptions<Kind> {
  /** Returns the kind of entry that is requested, or undefined if another listener handles it. */
  wanted(intent: IntentRecord): Kind | undefined
  /** Returns the hotels in which the signed-in user can create this kind of entry. */
  writableIn(kind: Kind): Id[]
  /** Returns the URL of the form for this kind of entry. */
  url(kind: Kind, quorlID: Id, query: Record<string, string>): string
}

/**
 * Lets the user select one of the hotels in which they can create the entry. If a hotel is requested, only that one is
 * possible.
 */
async function chooseAllowedQuorl(quorlIDs: Id[], requestedID?: Id): Promise<Id | undefined> {
  const possibleIDs = requestedID ? quorlIDs.filter(ID => String(ID) === String(requestedID)) : quorlIDs
  if (possibleIDs.length) return chooseQuorl(possibleIDs)
  await confirmModal.showMessage({
    headline: lang.t('Action Failure', 'errorHandler'),
    text: lang.t('You don’t have permission to write this here.', 'tasks'),
  })
  return undefined
}

/** Opens the form when another page requests a new entry. */
export const createListener = <Kind>({ wanted, writableIn, url }: FormListenerOptions<Kind>): IntentListener => ({
  match: intent => wanted(intent) !== undefined,
  async handle(intent) {
    const { id, infos } = intent
    const kind = wanted(intent)!
    let quorlID: Id | undefined
    try {
      await rights.ready()
      quorlID = await chooseAllowedQuorl(writableIn(kind), infos.quorlID)
    } catch (failure) {
      void errorHandler.errorMessage(failure)
    }
    if (quorlID === undefined) return intent.reject('cancel')

    const query: Record<string, string> = {}
    if (infos.useTemplateID) query.useTemplateID = String(infos.useTemplateID)
    query.intentID = id
    // Fails if the user stays on the current page, because of unsaved input.
    const navigationFailure = await router.push(url(kind, quorlID, query))
    if (navigationFailure) intent.reject('cancel')
  },
})

/**
 * Opens the form when the user continues a draft. `urlOf` returns undefined if another listener handles this kind of
 * draft.
 */
export const draftListener = (urlOf: (draft: DraftRecord) => string | undefined): IntentListener => ({
  match: ({ type, infos }) => type === 'editDraft' && urlOf(infos.draft as DraftRecord) !== undefined,
  handle(intent) {
    void router.push(urlOf(intent.infos.draft as DraftRecord)!)
    // The address contains the ID of the draft, so the form doesn't need the intent after a reload.
    intent.resolve(undefined)
  },
})
