import { events } from '@/core/events.ts'
import { makeid } from '@/core/random.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import { errorBody, isNotAccessible } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { Id } from '@api/common.ts'
import type { EditConflict, Editing, EditTemplateRequest, SentDraft, TemplateWord } from '@api/entries/templates.ts'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { templates } from '../templates/templates.ts'

const saveIntervalMs = 60_000

/**
 * A draft that belongs to a form. `draftItemID` is the hidden entry with its content. It may exist without a draft
 * record, if a response got lost.
 */
export interface DraftRef extends SentDraft {
  draftItemID?: Id
}

export interface DraftSource {
  type: () => TemplateWord
  /** Whether there is anything to save. */
  hasContent: () => boolean
  /** The content as text, to detect changes. */
  snapshot: () => string
  /** The entered values as text. Unlike the IDs of files, saving doesn't change them. */
  values: () => string
  /** Saves the content as a hidden entry, which replaces that of the `previous` draft. */
  keep: (previous: DraftRef) => Promise<Editing & Pick<EditTemplateRequest, 'itemID' | 'quorlID' | 'options'>>
}

/** Asks whether to continue, since the same content may already have been sent from another device. */
export const askAboutGoneDraft = (text: string, yes: string) =>
  confirmModal.ask({
    headline: lang.t('This draft was sent or deleted on another device.', 'templates'),
    text,
    yes,
  })

export const askToDeleteDraft = (title: string) =>
  confirmModal.askToDelete({
    headline: lang.t('Delete draft', 'templates'),
    description: [{ content: title || lang.t('Untitled', 'templates'), bold: true }],
    text: lang.t('Do you really want to delete this draft?', 'templates'),
  })

/**
 * The draft of a form on the server. It is saved every minute, so that nothing is lost with the device, and the user
 * can continue on another one. Each save replaces the previous one. See `useFormContent()` for how drafts are opened.
 */
export function useDraft(source: DraftSource) {
  const newDraft = (): DraftRef => ({ draftKey: makeid() })
  const known = shallowRef(newDraft())
  /** When the draft was last saved, in Unix milliseconds. */
  const savedAt = ref<number>()
  const hasFailed = ref(false)
  let savedText: string | undefined
  let lastSave: Promise<unknown> = Promise.resolve()

  function reset() {
    known.value = newDraft()
    savedAt.value = savedText = undefined
  }

  /**
   * Saves the content as a draft. If the draft was changed on another device, both versions are kept. Returns undefined
   * if the user decides not to save.
   */
  async function saveContent(isPeriodicSave: boolean) {
    const previousDraft = known.value
    try {
      return await source.keep(previousDraft)
    } catch (failure) {
      if (!previousDraft.draftItemID) throw failure
      const wasChanged = Boolean(errorBody<EditConflict>(failure).changedBy)
      // The draft was deleted on another device, perhaps because it was sent from there. So only save it again if the
      // user confirms that, never automatically.
      const needsConfirmation = isNotAccessible(failure) && !isPeriodicSave
      if (!wasChanged && !needsConfirmation) throw failure
      if (needsConfirmation) {
        const question = lang.t('Keep this version anyway?', 'templates')
        const isConfirmed = await askAboutGoneDraft(question, lang.t('Save draft', 'templates'))
        if (!isConfirmed) return undefined
      }
      // Create a new draft, instead of overwriting the other version.
      reset()
      return source.keep(known.value)
    }
  }

  /** Saves the draft if it has changed. Returns whether the server has the current content. */
  async function keep(isPeriodicSave: boolean): Promise<boolean> {
    const text = source.snapshot()
    const values = source.values()
    const isSaved = text === savedText && !hasFailed.value
    if (isSaved) return true
    // The form may have been sent or discarded while this save was queued.
    if (isPeriodicSave && !source.hasContent()) return true
    try {
      const savedContent = await saveContent(isPeriodicSave)
      if (!savedContent) return false
      const { editVersion, ...content } = savedContent
      known.value = { ...known.value, draftItemID: content.itemID, draftVersion: editVersion }
      const answer = await templates.editTemplate(source.type(), draftRequest(content, isPeriodicSave))
      known.value = { ...known.value, draftID: answer.template.ID }
      savedText = text
      savedAt.value = Date.now()
      hasFailed.value = false
      events.emit('draftChange')
    } catch (failure) {
      hasFailed.value = true
      throw failure
    }
    if (isPeriodicSave || source.values() === values) return true
    // The user has typed more meanwhile. Save that, too, since the form is closed after "Save draft".
    return keep(false)
  }

  /** Returns the request that saves the draft itself, after its content. */
  const draftRequest = (
    content: Pick<EditTemplateRequest, 'itemID' | 'quorlID' | 'options'>,
    isPeriodicSave: boolean,
  ): EditTemplateRequest => ({
    ...content,
    templateID: known.value.draftID,
    itemType: source.type(),
    title: '',
    description: '',
    categoryID: 0,
    userRights: null,
    groupRights: null,
    base: null,
    isDraft: true,
    options: { ...content.options, isDraft: true, isPeriodicSave: isPeriodicSave ? true : undefined },
  })

  /**
   * Runs saves one after the other: parallel ones would take each other's files, and two first ones would create two
   * drafts.
   */
  function enqueue<T>(work: () => Promise<T>): Promise<T> {
    const done = lastSave.then(work)
    lastSave = done.catch(() => undefined)
    return done
  }
  const save = (isPeriodicSave = false) => enqueue(() => keep(isPeriodicSave))
  function saveAutomatically() {
    if (source.hasContent() && source.snapshot() !== savedText) void save(true).catch(() => undefined)
  }

  const timer = setInterval(saveAutomatically, saveIntervalMs)
  /** Saves when the app goes to the background, because phones that are short of memory close such apps first. */
  function saveInBackground() {
    if (document.hidden) saveAutomatically()
  }
  document.addEventListener('visibilitychange', saveInBackground)
  whenOnlineAgain(() => {
    if (hasFailed.value) saveAutomatically()
  })
  onScopeDispose(() => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', saveInBackground)
  })

  return {
    known,
    savedAt,
    hasFailed,
    /** Whether the server has the current content of the form. */
    isComplete: () => known.value.draftID !== undefined && source.snapshot() === savedText,
    save,
    /**
     * Runs an operation after the running saves of the draft. Everything else that saves the form also uses this, so
     * that it never overlaps with saving the draft.
     */
    enqueue,
    /**
     * Continues with an existing draft. `savedTime` (Unix seconds) is set if the form contains exactly what was saved.
     */
    resume({ draftKey = makeid(), ...draftIDs }: DraftRef, savedTime?: number) {
      // Local drafts from older versions of the app lack `draftItemID`. Without it, the draft on the server can't be
      // overwritten, so the next save creates another one.
      const canBeOverwritten = !draftIDs.draftID || draftIDs.draftItemID
      known.value = canBeOverwritten ? { draftKey, ...draftIDs } : { draftKey }
      savedAt.value = savedTime && savedTime * 1000
      savedText = savedTime ? source.snapshot() : undefined
    },
    /** Returns the IDs of the draft. The entry is sent with them, so that the server deletes the draft. */
    sentFields(): SentDraft {
      const { draftID, draftVersion, draftKey } = known.value
      return draftID ? { draftID, draftVersion, draftKey } : {}
    },
    /** Call this after the entry was sent. The server has then deleted the draft. */
    sent() {
      if (known.value.draftID) events.emit('draftChange')
      reset()
      // The user may have tapped "Save draft" while the entry was being sent. Don't save a draft of the same content.
      savedText = source.snapshot()
      hasFailed.value = false
    },
    /** Starts a new draft, since the current one belongs to other content. */
    reset,
    remove: () =>
      enqueue(async () => {
        if (known.value.draftID) await templates.deleteDraft(known.value)
        reset()
      }),
  }
}

export type Draft = ReturnType<typeof useDraft>
