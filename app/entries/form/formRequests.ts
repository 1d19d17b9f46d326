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

/** Returns the IDs of an entry for requests about its files, such as `newsID`. */
export const fileSubjectOf = ({ lockedAs }: { lockedAs: string }, entry: EntryRecord) => ({
  [`${lockedAs}ID`]: idOf(entry),
  dayID: entry.dayID,
})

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
    const values = await kind.valuesOf(found.entry, { source: 'itself', options, replaces: false }, state)
    return { values, editVersion, isLocked, found }
  }

  /**
   * Returns the request that saves the form: as a draft or template if `role` is set, otherwise as the entry itself.
   * `changed` is the existing entry, draft or template that it overwrites.
   */
  async function request(changed: Name | Id | undefined, editVersion: Id | undefined, role?: HiddenRole) {
    const isNew = changed === undefined
    await kind.prepare?.(state, { changed, role })
    // The link to the origin is optional, so an error must not prevent saving.
    await files.linkOrigin(opened.subject).catch(failure => console.warn('The origin is not named.', failure))
    const hasOwnFiles = !isNew && role !== 'draft'
    const saving = {
      quorlID: quorlID.value,
      changed,
      role,
      templateID: template.value?.ID ?? entry.value?.templateID ?? undefined,
      ticket: await files.ticketFor(hasOwnFiles),
    }
    const { path, body } = kind.request(form.values, saving, state)
    return { path, body: isNew ? body : { ...body, editVersion } }
  }

  /**
   * Saves the form's content as a hidden entry, for a draft or template. Overwrites the one with `replacedID`, if set.
   */
  async function saveHidden(role: HiddenRole, replacedID?: Id, editVersion?: Id, idempotencyKey?: string) {
    const { path, body } = await request(replacedID, editVersion, role)
    const isQuiet = role === 'draft'
    const answer = await ajax(path, { quiet: isQuiet }).change<Whole & Editing>(body, { key: idempotencyKey })
    const { entry: hiddenEntry, files: savedFiles } = kind.entryIn(answer)
    return {
      itemID: idOf(hiddenEntry),
      quorlID: hiddenEntry.quorlID,
      editVersion: answer.editVersion,
      options: kind.options?.(form.values, role, hiddenEntry),
      files: savedFiles.attachements,
    }
  }

  /** Saves the content of a draft, so that its hidden entry has the files that the form shows. */
  async function saveDraftContent({ draftItemID, draftVersion, draftKey }: DraftRef) {
    let saved = await saveHidden('draft', draftItemID, draftVersion, draftKey)
    let savedNames = joinedNames(saved.files)
    let previousNames: string | undefined
    // If the response to an earlier save got lost, the server may return it now: new photos don't change the request,
    // which only contains their ticket. So save again until the files match, or stay the same.
    while (savedNames !== joinedNames(files.uploadApi.value.uploaded) && savedNames !== previousNames) {
      previousNames = savedNames
      saved = await saveHidden('draft', saved.itemID, saved.editVersion, draftKey)
      savedNames = joinedNames(saved.files)
    }
    return saved
  }

  return {
    read,
    /** Loads the entry or template that is edited. */
    async readKnown() {
      if (kind.changed) return knownFrom(await read(kind.changed, false))
      const editedTemplate = await readTemplate(opened.editTemplateID!)
      template.value = editedTemplate
      return knownFrom(await read(editedTemplate.itemID), editedTemplate.options)
    },
    /** The cached version of the entry, if the user has seen it before. */
    async storedKnown() {
      const answer = kind.changed && kind.stored?.(kind.changed)
      return answer ? knownFrom(parseEntry(answer)) : undefined
    },
    request,
    /** Saves the content of a template. `replacedID` is the hidden entry of an existing one. */
    keepTemplate: (replacedID?: Id, editVersion?: Id) => saveHidden('template', replacedID, editVersion),
    /** Saves the content of a draft. Returns what the draft itself has to store. */
    async keepDraft(previous: DraftRef, changes: DraftChanges) {
      const { itemID, quorlID, editVersion, options: contentOptions } = await saveDraftContent(previous)
      const options: TemplateOptions = { ...contentOptions, ...changes }
      if (kind.changed !== undefined) {
        Object.assign(options, { isEdit: true, originalPostID: kind.changed, fileChange: files.change() })
      }
      // A draft keeps the entry that will link to the new one (`source`), but not the checklist question that it
      // answers, since the checklist may have changed by the time it is sent.
      const source = opened.asking?.source
      options.asking = source && { source }
      options.originalTemplateID = template.value?.ID
      return { itemID, quorlID, editVersion, options }
    },
  }
}
