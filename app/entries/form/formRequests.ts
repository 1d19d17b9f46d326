import { ajax } from '@/core/requests/ajax.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import type { Editing } from '@api/templates.ts'
import { begunWith } from './begun.ts'
import type { KnownDraft } from './useDraft.ts'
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
  async function send(
    changed: Name | Id | undefined,
    editVersion: Id | undefined,
    role?: HiddenRole,
    key?: string,
  ): Promise<Whole & Editing> {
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
    return role ? ajax(path).change<Whole>(body, { key, showSync: role !== 'draft' }) : sendEntry(path, body)
  }

  async function read(name: Name | Id, isHidden = true) {
    const answer = await kind.read(name, isHidden)
    return { ...know(answer), isLocked: answer.isLocked, editVersion: answer.editVersion }
  }

  /** As a hidden entry, in place of the one that is there. */
  async function keep(role: HiddenRole, there?: Id, editVersion?: Id, key?: string) {
    const answer = await send(there, editVersion, role, key)
    const { entry: hidden } = know(answer)
    return {
      itemID: idOf(hidden),
      quorlID: hidden.quorlID,
      editVersion: answer.editVersion,
      options: kind.options?.(form.values, role, hidden),
    }
  }

  return {
    read,
    /** As the device knows it from when somebody looked at it. */
    stored(name: Name) {
      const answer = kind.stored?.(name)
      return answer && { ...know(answer), editVersion: answer.editVersion }
    },
    /** As the entry itself. */
    send: (changed?: Name | Id) => send(changed, others.known.value?.editVersion),
    keepTemplate: (there?: Id) => keep('template', there, others.known.value?.editVersion),
    async keepDraft({ draftItemID, draftVersion, draftKey }: KnownDraft) {
      // Taken up from the device alone, its files aren't known yet.
      if (draftItemID && !filesThere.has(String(draftItemID))) await read(draftItemID)
      const { options, ...hidden } = await keep('draft', draftItemID, draftVersion, draftKey)
      const edit = kind.changed !== undefined && {
        isEdit: true,
        originalPostID: kind.changed,
        ...begunWith(others, longestInDraft),
      }
      return { ...hidden, options: { ...options, ...edit, originalTemplateID: template.value?.ID } }
    },
  }
}
