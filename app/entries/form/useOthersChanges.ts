import { sameId } from '@/core/text.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import type { Answer } from '@api/common.ts'
import type { Editing, TemplateOptions } from '@api/templates.ts'
import { nextTick } from 'vue'
import { afterOthers } from './afterOthers.ts'
import type { EntryFormKind, EntryName, EntryRecord, FormState, FoundEntry } from './entryFormKind.ts'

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
  /** The entry's own files and values, where a draft went over them. */
  let filesBefore: AttachmentRecord[] = []
  let former: Record<string, string> | undefined
  /** What is still being read for fields that the entry itself doesn't hold. */
  const following = new Set<Promise<unknown>>()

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
  async function catchUp(): Promise<boolean> {
    const known = editVersion.value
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
    return !sameId(known, found.editVersion)
  }

  return {
    ...afterOthers(form, catchUp),
    know,
    /** A draft is about to go over the entry's own values. */
    beginDraft: () => void (former = form.former),
    follow,
    allThere,
  }
}
