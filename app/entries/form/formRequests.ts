import { ajax } from '@/core/requests/ajax.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import type { Editing, TemplateOptions } from '@api/entries/templates.ts'
import { templates } from '../templates/templates.ts'
import type { Begun } from '../drafts/begun.ts'
import type {
  EntryFormKind,
  EntryName,
  EntryRecord,
  FormState,
  FoundEntry,
  HiddenRole,
  KnownEntry,
} from './entryFormKind.ts'
import type { KnownDraft } from '../drafts/useDraft.ts'

export const idOf = ({ taskID, ID }: EntryRecord): Id => taskID ?? ID!

const namesOf = (files: AttachmentRecord[]) =>
  files
    .map(({ fileName }) => fileName)
    .sort()
    .join()

export const readTemplate = async (ID: Id) => (await templates.getTemplateByID(ID)).template

/** Reads what fills a form, and says what is sent of what stands in it. */
export function formRequests<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryName,
>(kind: EntryFormKind<Values, Entry, Whole, Name>, state: FormState<Values, Entry>) {
  const { opened, quorlID, entry, template, form, files } = state

  const know = (answer: Whole & Editing): FoundEntry<Entry> & Editing => ({
    ...kind.entryIn(answer),
    isLocked: answer.isLocked,
    editVersion: answer.editVersion,
  })
  const read = async (name: Name | Id, isHidden = true) => know(await kind.read(name, isHidden))

  async function knownFrom(
    { editVersion, isLocked, ...found }: FoundEntry<Entry> & Editing,
    options: TemplateOptions = {},
  ): Promise<KnownEntry<Values, Entry>> {
    const values = await kind.valuesOf(found.entry, { as: 'itself', options, replaces: false }, state)
    return { values, editVersion, isLocked, found }
  }

  /** What is sent to save it. Without a `role` as the entry itself. */
  async function request(changed: Name | Id | undefined, editVersion: Id | undefined, role?: HiddenRole) {
    await kind.prepare?.(state, { changed, role })
    // The link is a help, and no reason to lose the rest.
    await files.linkOrigin(opened.subject).catch(failure => console.warn('The origin is not named.', failure))
    const saving = {
      quorlID: quorlID.value,
      changed,
      role,
      templateID: template.value?.ID ?? entry.value?.templateID ?? undefined,
      ticket: await files.ticketFor(changed !== undefined && role !== 'draft'),
    }
    const { path, body } = kind.request(form.values, saving, state)
    return { path, body: changed === undefined ? body : { ...body, editVersion } }
  }

  /** As a hidden entry, in place of the one that is there. */
  async function keep(role: HiddenRole, there?: Id, editVersion?: Id, key?: string) {
    const { path, body } = await request(there, editVersion, role)
    const answer = await ajax(path, { quiet: role === 'draft' }).change<Whole & Editing>(body, { key })
    const { entry: hidden, files: kept } = kind.entryIn(answer)
    return {
      itemID: idOf(hidden),
      quorlID: hidden.quorlID,
      editVersion: answer.editVersion,
      options: kind.options?.(form.values, role, hidden),
      files: kept.attachements,
    }
  }

  return {
    read,
    /** The entry or the template itself, as the server has it. */
    async readKnown() {
      if (kind.changed) return knownFrom(await read(kind.changed, false))
      const record = (template.value = await readTemplate(opened.editTemplateID!))
      return knownFrom(await read(record.itemID), record.options)
    },
    /** As the device knows the entry from when somebody looked at it. */
    async storedKnown() {
      const answer = kind.changed && kind.stored?.(kind.changed)
      return answer ? knownFrom(know(answer)) : undefined
    },
    request,
    keepTemplate: (there?: Id, editVersion?: Id) => keep('template', there, editVersion),
    async keepDraft({ draftItemID, draftVersion, draftKey }: KnownDraft, begun: Begun) {
      let kept = await keep('draft', draftItemID, draftVersion, draftKey)
      // Answers that got lost before come first, of times when the form had other photos.
      let former: string | undefined
      while (![former, namesOf(files.uploadApi.value.uploaded)].includes(namesOf(kept.files))) {
        former = namesOf(kept.files)
        kept = await keep('draft', kept.itemID, kept.editVersion, draftKey)
      }
      const { itemID, quorlID, editVersion } = kept
      const about = { isEdit: true, originalPostID: kind.changed, ...begun, fileChange: files.change() }
      const edit = kind.changed !== undefined && about
      // The entry that she came from still names this one; a checklist may have gone on without it.
      const asking = opened.asking?.source && { source: opened.asking.source }
      const options = { ...kept.options, ...edit, asking, originalTemplateID: template.value?.ID }
      return { itemID, quorlID, editVersion, options }
    },
  }
}
