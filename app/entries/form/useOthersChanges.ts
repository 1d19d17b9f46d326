import { answerOf } from '@/core/requests/refusal.ts'
import { sameId } from '@/core/text.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import type { Answer } from '@api/common.ts'
import type { EditConflict, Editing, TemplateOptions } from '@api/templates.ts'
import { nextTick, onScopeDispose, ref } from 'vue'
import type { EntryFormKind, EntryName, EntryRecord, FormState, FoundEntry } from './entryFormKind.ts'
import { rivalTexts } from './rivalTexts.ts'

/** What others save to an entry while somebody has its form open: neither's words get lost. */
export function useOthersChanges<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryName,
>(
  kind: EntryFormKind<Values, Entry, Whole, Name>,
  state: FormState<Values, Entry>,
  readAgain: () => Promise<FoundEntry<Entry> & Editing & { options: TemplateOptions }>,
) {
  const { entry, form, files, editVersion } = state
  /** Those who have changed what she has changed, too. */
  const changedBy = ref<string[]>([])
  /** The entry's own files and values, where a draft went over them. */
  let filesBefore: AttachmentRecord[] = []
  let former: Record<string, string> | undefined
  /** What is still being read for fields that the entry itself doesn't hold. */
  const following = new Set<Promise<unknown>>()
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  /** The form shows the entry as this answer tells it. */
  function know(answer: Pick<FoundEntry<Entry>, 'files'> & Pick<Editing, 'editVersion'>) {
    filesBefore = answer.files.attachements
    editVersion.value = answer.editVersion
  }

  /** For what follows from the entry, but has to be asked for: nothing is sent without it. */
  function follow(work: Promise<unknown>) {
    following.add(work)
    return work.finally(() => following.delete(work))
  }
  async function allThere() {
    await nextTick()
    await Promise.all(following)
    await nextTick()
  }

  /** What she hasn't touched follows what others have saved. */
  async function catchUp() {
    const found = await readAgain()
    if (former) form.setFormer(former)
    former = undefined
    await form.meet(async () => {
      const values = await kind.valuesOf(found.entry, { as: 'itself', options: found.options, replaces: false }, state)
      entry.value = found.entry
      form.fill(values)
      await allThere()
    })
    files.catchUp(found.files, filesBefore)
    know(found)
  }

  /** Somebody else may have been faster: where both have changed the same, she decides, and else it is sent again. */
  async function sendAfterOthers<Saved>(send: () => Promise<Saved>): Promise<Saved> {
    try {
      return await send()
    } catch (failure) {
      const { changedBy: names } = answerOf<EditConflict>(failure)
      const known = editVersion.value
      if (!names || isLeft) throw failure
      await catchUp()
      changedBy.value = names
      // Whoever has left by now has said what becomes of her words.
      if (isLeft || rivalTexts(form).length || sameId(known, editVersion.value)) throw failure
      return sendAfterOthers(send)
    }
  }

  return {
    changedBy,
    know,
    /** A draft is about to go over the entry's own values. */
    beginDraft: () => void (former = form.former),
    follow,
    allThere,
    sendAfterOthers,
  }
}
