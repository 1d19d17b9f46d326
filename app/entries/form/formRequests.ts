import { ajax } from '@/core/requests/ajax.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import type { Editing } from '@api/templates.ts'
import { begunWith } from './begun.ts'
import type { EntryFormKind, EntryName, EntryRecord, FormState, FoundEntry, HiddenRole } from './entryFormKind.ts'

/** Drafts keep what was changed, but not what a long text was before. */
const longestInDraft = 2000

export const idOf = ({ taskID, ID }: EntryRecord): Id => taskID ?? ID!

/** Reads what fills a form, and sends what stands in it. */
export function formRequests<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryName,
>(
  kind: EntryFormKind<Values, Entry, Whole, Name>,
  state: FormState<Values, Entry>,
  /** Sends the entry itself. */
  sendEntry: (path: string, body: object) => Promise<Whole>,
) {
  const { opened, quorlID, entry, template, form, files, others } = state
  /** The files of whatever this form is saved to, by its number. */
  const filesThere = new Map<string, AttachmentRecord[]>()

  function know(answer: Whole): FoundEntry<Entry> {
    const found = kind.entryIn(answer)
    filesThere.set(String(idOf(found.entry)), found.files.attachements)
    return found
  }

  /** Without a `role` as the entry itself. */
  async function send(changed?: Name | Id, role?: HiddenRole, editVersion?: Id): Promise<Whole & Editing> {
    await kind.prepare?.(state, { changed, role })
    // The link is a help, and no reason to lose the rest.
    await files.linkOrigin(opened.subject).catch(failure => console.warn('The origin is not named.', failure))
    const isOwn = changed !== undefined && role !== 'draft'
    const there = filesThere.get(String(typeof changed === 'object' ? changed.taskID : changed))
    const saving = {
      quorlID: quorlID.value,
      changed,
      role,
      templateID: template.value?.ID ?? entry.value?.templateID ?? undefined,
      ticket: await files.ticketFor(isOwn, there),
    }
    const { path, body: content } = kind.request(form.values, saving, state)
    const body = changed === undefined ? content : { ...content, editVersion }
    return role ? ajax(path).change<Whole>(body, { showSync: role !== 'draft' }) : sendEntry(path, body)
  }

  return {
    async read(name: Name | Id, isHidden = true) {
      const answer = await kind.read(name, isHidden)
      return { ...know(answer), isLocked: answer.isLocked, editVersion: answer.editVersion }
    },
    /** As the entry itself. */
    send: (changed?: Name | Id) => send(changed, undefined, others.known.value?.editVersion),

    /** As a hidden entry, in place of the `former` one. */
    async keep(role: HiddenRole, former?: Id, editVersion = others.known.value?.editVersion) {
      const answer = await send(former, role, editVersion)
      const { entry: hidden } = know(answer)
      const isEdit = role === 'draft' && kind.changed !== undefined
      return {
        itemID: idOf(hidden),
        quorlID: hidden.quorlID,
        editVersion: answer.editVersion,
        options: {
          ...kind.options?.(form.values, role, hidden),
          ...(isEdit && { isEdit, originalPostID: kind.changed, ...begunWith(others, longestInDraft) }),
        },
      }
    },
  }
}
