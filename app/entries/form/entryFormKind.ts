import type { FormEntry } from '@/ui/forms/formFields.ts'
import type { useForm } from '@/ui/forms/useForm.ts'
import type { UploadTicket } from '@api/entries/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import type { Editing, EditLock, TemplateOptions, TemplateRecord } from '@api/entries/templates.ts'
import type { TemplateKind } from '@api/org/trees.ts'
import type { Ref, ShallowRef } from 'vue'
import type { EntryFiles, FormFiles } from '../drafts/formFiles.ts'
import type { FormOpening } from './formOpening.ts'
import type { Topic } from '../conflicts/threeWayMerge.ts'
import type { BaseVersion, useEditConflicts } from '../conflicts/useEditConflicts.ts'

/** One occurrence of a repeating entry; depending on `editMode`, also those after it. */
export interface OccurrenceRef {
  taskID: Id
  dayID: Id
  editMode: EditMode
}

/** The ID of an entry in requests. */
export type EntryID = Id | OccurrenceRef

/** The fields that all kinds of entries have. */
export interface EntryRecord {
  ID?: Id
  taskID?: Id
  dayID?: Id
  quorlID: Id
  templateID?: Id | null
}

/** Role of a hidden entry: it stores the content of a draft or template. */
export type HiddenRole = 'draft' | 'template'

/** An entry with its files, as loaded or saved. */
export interface LoadedEntry<Entry> {
  entry: Entry
  files: EntryFiles
  /** Unix seconds. */
  savedTime?: number
}

/** The state of an entry that the form is based on. */
export interface KnownEntry<Values extends object, Entry> extends BaseVersion<Values>, Editing {
  found: LoadedEntry<Entry>
}

/** The subject of a form: its entry, hotel, template and files, without the values. */
export interface FormSubject<Entry> {
  opened: FormOpening
  /** The hotel that the entry belongs to. */
  quorlID: Ref<Id>
  /** The entry that is edited or copied, once it is loaded. */
  entry: ShallowRef<Entry | undefined>
  /** The template that the content comes from. */
  template: ShallowRef<TemplateRecord | undefined>
  files: FormFiles
}

/** The subject of a form, with the form itself. */
export interface FormState<Values extends object, Entry> extends FormSubject<Entry> {
  form: ReturnType<typeof useForm<Values>>
}

/** Edit conflicts with changes by other users. */
export type EditConflictsOf<Values extends object, Entry> = ReturnType<
  typeof useEditConflicts<Values, KnownEntry<Values, Entry>>
>

/** How an entry fills a form: it is edited itself, or it provides the initial content of a new one. */
export interface FillOptions {
  /**
   * What the values come from: `itself` is the entry or template that is edited. The others provide the content of a
   * new entry.
   */
  source: 'itself' | 'copy' | HiddenRole
  /** Additional options of a draft or template. */
  options: TemplateOptions
  /** Whether the entry's values overwrite what the user has typed. */
  replaces: boolean
}

/** Details of a save besides the values of the form. */
export interface SaveDetails<Name extends EntryID = Id> {
  quorlID: Id
  /** The entry that is overwritten. */
  changed?: Name | Id
  /** Set if this saves a draft or a template. */
  role?: HiddenRole
  templateID?: Id
  ticket: UploadTicket | null
}

/** Describes the form of one kind of entries: how they are loaded, converted to values and saved, and their URLs. */
export interface EntryFormKind<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryID = Id,
> {
  /** Name of this kind of entry in URLs. */
  word: () => string
  /** Type of the edit lock, which shows other users that an entry is being edited. */
  lockedAs: EditLock['itemType']
  /** Kind of its templates and drafts. Undefined if it has none. */
  templateKind?: () => TemplateKind | undefined
  /** Request path for its files. */
  filesPath: string
  titles: (quorlID: Id) => [create: string, change: string]
  /** Whether new entries have no recipients: the button then says "Save" instead of "Send". */
  hasNoRecipients?: boolean

  /** The entry to edit. Undefined for a new one. */
  changed?: Name
  /** The entry to copy into a new one. */
  copied?: Id
  /** Initial values. */
  empty: Values
  fields(values: Values, subject: FormSubject<Entry>): FormEntry<Values>[]

  /** Loads data without which the form can't be shown. */
  loadRequired?(): Promise<unknown>
  /**
   * Fills a new entry from the address or the page that the user came from, before anything else. Returns the values
   * that a template may replace, but not clear.
   */
  fillNew?(state: FormState<Values, Entry>): Promise<Partial<Values> | void>
  /** The template of a new entry, if it isn't the hotel's default one. */
  defaultTemplate?(values: Values): Id | undefined
  read(name: Name | Id, isHidden: boolean): PromiseLike<Whole & Editing>
  /** Returns the cached response for this entry, if the user has opened it before. */
  stored?(name: Name): (Whole & Editing) | null | undefined
  /** Extracts the entry from a response, both when loading and saving. */
  entryIn(answer: Whole): LoadedEntry<Entry>
  /** Called before the form shows this entry, draft or template. */
  beforeFill?(entry: Entry): void
  /**
   * Converts an entry to values. Must not have side effects: it is also called for versions that others have saved.
   */
  valuesOf(
    entry: Entry,
    filling: FillOptions,
    state: FormState<Values, Entry>,
  ): Partial<Values> | Promise<Partial<Values>>
  /**
   * Whether only this user has this value, such as the text of a version that was declined. The previous value of the
   * others isn't known then, so any difference counts as an edit conflict.
   */
  isPersonal?(entry: Entry, name: string): boolean
  /** Fields that only make sense together, and become one edit conflict. */
  topics?(values: Values): Topic[]
  /** Values that the app derives from other fields. */
  derivedValues?(values: Values): Partial<Values>

  /**
   * Called when the user continues with a draft from this device. `word` is the draft's kind, for forms that serve
   * several kinds.
   */
  resume?(word: string): void
  /**
   * Returns new values for defaults that have expired, such as a deadline in the past. `time` is when the input was
   * stored, in Unix milliseconds.
   */
  refreshDefaults?(values: Values, time: number): Partial<Values>
  /**
   * Saves data that the entry contains as a file, such as the checklist of a task. Called before the entry itself is
   * saved.
   */
  prepare?(state: FormState<Values, Entry>, saving: Pick<SaveDetails<Name>, 'changed' | 'role'>): Promise<unknown>
  request(values: Values, saving: SaveDetails<Name>, state: FormState<Values, Entry>): { path: string; body: object }
  /** Replaces the default submit, to ask the user something before `send()`, or to show a message after it. */
  submit?(
    state: FormState<Values, Entry> & { editConflicts: EditConflictsOf<Values, Entry> },
    send: () => Promise<Whole | undefined>,
  ): Promise<Whole | undefined>
  /** Returns the options of a draft or template that its hidden entry can't store. */
  options?(values: Values, role: HiddenRole, hidden: Entry): TemplateOptions
  /** Returns additional query parameters for the URL of a new entry's form. */
  newQuery?: () => string
  /** Returns the URL of the form that edits an entry. */
  editUrl(entry: Entry): string
}
