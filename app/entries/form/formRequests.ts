import { ajax } from '@/core/requests/ajax.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import type { Editing, TemplateOptions } from '@api/entries/templates.ts'
import { templates } from '../templates/templates.ts'
import type { DraftChanges } from '../drafts/draftChanges.ts'
import type {
  EntryFormKind,
  EntryID,
  EntryRecord,
  FormState,
  LoadedEntry,
  HiddenRole,
  KnownEntry,
} from './entryFormKind.ts'
import type { DraftRef } from '../drafts/useDraft.ts'

export const idOf = ({ taskID, ID }: EntryRecord): Id => taskID ?? ID!

const joinedNames = (files: AttachmentRecord[]) =>
  files
    .map(({ fileName }) => fileName)
    .sort()
    .join()

export const readTemplate = async (ID: Id) => (await templates.getTemplateByID(ID)).template

/** Loads the content of a form, and builds the requests that save it. */
export function formRequests<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryID,
>(kind: EntryFormKind<Values, Entry, Whole, Name>, state: FormState<Values, Entry>) {
  const { opened, quorlID, entry, template, form, files } = state

  const parseEntry = (answer: Whole & Editing): LoadedEntry<Entry> & Editing => ({
    ...kind.entryIn(answer),
    isLocked: answer.isLocked,
    editVersion: answer.editVersion,
  })
  const read = async (name: Name | Id, isHidden = true) => parseEntry(await kind.read(name, isHidden))

  async function knownFrom(
    { editVersion, isLocked, ...found }: LoadedEntry<Entry> & Editing,
    options: TemplateOptions = {},
  ): Promise<KnownEntry<Values, Entry>> {
    const values = await kind.valuesOf(found.entry, { as: 'itself', options, replaces: false }, state)
    return { values, editVersion, isLocked, found }
  }

  /**
   * Returns the request that saves the form: as a draft or template if `role` is set, otherwise as the entry itself.
   */
  async function request(changed: Name | Id | undefined, editVersion: Id | undefined, role?: HiddenRole) {
    await kind.prepare?.(state, { changed, role })
    // The link to the origin is optional, so an error must not prevent saving.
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

  /**
   * Saves the form's content as a hidden entry, for a draft or template. Overwrites the one with `replacedID`, if set.
   */
  async function saveHidden(role: HiddenRole, replacedID?: Id, editVersion?: Id, key?: string) {
    const { path, body } = await request(replacedID, editVersion, role)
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
    /** Loads the entry or template that is edited. */
    async readKnown() {
      if (kind.changed) return knownFrom(await read(kind.changed, false))
      const record = (template.value = await readTemplate(opened.editTemplateID!))
      return knownFrom(await read(record.itemID), record.options)
    },
    /** The cached version of the entry, if the user has seen it before. */
    async storedKnown() {
      const answer = kind.changed && kind.stored?.(kind.changed)
      return answer ? knownFrom(parseEntry(answer)) : undefined
    },
    request,
    keepTemplate: (there?: Id, editVersion?: Id) => saveHidden('template', there, editVersion),
    async keepDraft({ draftItemID, draftVersion, draftKey }: DraftRef, changes: DraftChanges) {
      let saved = await saveHidden('draft', draftItemID, draftVersion, draftKey)
      // If the response to an earlier save got lost, the server may return it now: new photos don't change the request,
      // which only contains their ticket. So save again until the files match, or stay the same.
      let previousNames: string | undefined
      while (![previousNames, joinedNames(files.uploadApi.value.uploaded)].includes(joinedNames(saved.files))) {
        previousNames = joinedNames(saved.files)
        saved = await saveHidden('draft', saved.itemID, saved.editVersion, draftKey)
      }
      const { itemID, quorlID, editVersion } = saved
      const about = { isEdit: true, originalPostID: kind.changed, ...changes, fileChange: files.change() }
      const edit = kind.changed !== undefined && about
      // A draft keeps the entry that will link to the new one (`source`), but not the checklist question that it
      // answers, since the checklist may have changed by the time it is sent.
      const asking = opened.asking?.source && { source: opened.asking.source }
      const options = { ...saved.options, ...edit, asking, originalTemplateID: template.value?.ID }
      return { itemID, quorlID, editVersion, options }
    },
  }
}
