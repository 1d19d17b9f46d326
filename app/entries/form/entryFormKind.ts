import type { FormEntry } from '@/ui/forms/formFields.ts'
import type { useForm } from '@/ui/forms/useForm.ts'
import type { UploadTicket } from '@api/entries/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import type { Editing, EditLock, TemplateOptions, TemplateRecord } from '@api/entries/templates.ts'
import type { TemplateKind } from '@api/house/trees.ts'
import type { Ref, ShallowRef } from 'vue'
import type { EntryFiles, FormFiles } from '../drafts/formFiles.ts'
import type { FormOpening } from './formOpening.ts'
import type { Topic } from '../conflicts/joining.ts'
import type { Known, useOthers } from '../conflicts/useOthers.ts'

/** One day of an entry, or that and all that follow. */
export interface DayName {
  taskID: Id
  dayID: Id
  editMode: EditMode
}

/** How requests name an entry. */
export type EntryName = Id | DayName

/** What every entry tells of itself. */
export interface EntryRecord {
  ID?: Id
  taskID?: Id
  dayID?: Id
  quorlID: Id
  templateID?: Id | null
}

/** Drafts and templates are kept as hidden entries. */
export type HiddenRole = 'draft' | 'template'

/** An entry that was read or saved, with its files. */
export interface FoundEntry<Entry> {
  entry: Entry
  files: EntryFiles
  /** In unix seconds. */
  savedTime?: number
}

/** An entry as its form was filled with it. */
export interface KnownEntry<Values extends object, Entry> extends Known<Values>, Editing {
  found: FoundEntry<Entry>
}

/** What a form is about. */
export interface FormSubject<Entry> {
  opened: FormOpening
  /** The hotel that it is for. */
  quorlID: Ref<Id>
  /** What is changed or copied, as far as the form knows it. */
  entry: ShallowRef<Entry | undefined>
  /** Where the content comes from. */
  template: ShallowRef<TemplateRecord | undefined>
  files: FormFiles
}

/** The same with what stands in it. */
export interface FormState<Values extends object, Entry> extends FormSubject<Entry> {
  form: ReturnType<typeof useForm<Values>>
}

/** What others have made of the entry meanwhile. */
export type OthersOf<Values extends object, Entry> = ReturnType<typeof useOthers<Values, KnownEntry<Values, Entry>>>

/** What an entry is to the form that it fills: it is changed itself, or a new one begins with what it holds. */
export interface Filling {
  as: 'itself' | 'copy' | HiddenRole
  /** What a draft or template says besides. */
  options: TemplateOptions
  /** It goes over what somebody has typed. */
  replaces: boolean
}

/** What a save says besides what stands in the form. */
export interface Saving<Name extends EntryName = Id> {
  quorlID: Id
  /** What it is written over. */
  changed?: Name | Id
  /** It only holds the content of a draft or a template. */
  role?: HiddenRole
  templateID?: Id
  ticket: UploadTicket | null
}

/** What a kind of entries has of its own in its form: how it is read, filled and sent, and where it is found. */
export interface EntryFormKind<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryName = Id,
> {
  /** By which addresses know it. */
  word: () => string
  /** As what others are told that somebody changes one. */
  lockedAs: EditLock['itemType']
  /** The word for its templates and drafts; nothing where it has neither. */
  templateKind?: () => TemplateKind | undefined
  /** The path of its files. */
  filesPath: string
  titles: (quorlID: Id) => [create: string, change: string]
  /** A new one goes to nobody: it is saved, not sent. */
  isOnlySaved?: boolean

  /** Which one is changed; nothing for a new one. */
  changed?: Name
  /** What a new one begins as a copy of. */
  copied?: Id
  /** What stands in a form that nobody has touched. */
  empty: Values
  fields(values: Values, subject: FormSubject<Entry>): FormEntry<Values>[]

  /** What the form can't be shown without. */
  needs?(): Promise<unknown>
  /** Fills a new one with what the way here says, before anything else does. */
  begin?(state: FormState<Values, Entry>): unknown
  /** The template with which a new one begins, where that isn't the hotel's own. */
  usualTemplate?(values: Values): Id | undefined
  read(name: Name | Id, isHidden: boolean): PromiseLike<Whole & Editing>
  /** What the device has stored of it since somebody looked at it. */
  stored?(name: Name): (Whole & Editing) | null | undefined
  /** What an answer holds, to a reading as to a save. */
  entryIn(answer: Whole): FoundEntry<Entry>
  /** The form is about to show this entry, draft or template. */
  begins?(entry: Entry): void
  /** Changes nothing: it also tells what others have made of the entry. */
  valuesOf(entry: Entry, filling: Filling, state: FormState<Values, Entry>): Partial<Values> | Promise<Partial<Values>>
  /** What nobody else has of it, such as declined words. What others have there isn't known. */
  isHers?(entry: Entry, name: string): boolean
  /** What is decided as one where two people change the entry. */
  topics?(values: Values): Topic[]
  /** What the app itself writes into some fields, by what stands in the others. */
  workedOut?(values: Values): Partial<Values>

  /** Somebody goes on with a form of this word that she had left in the middle. */
  resume?(word: string): void
  /** What nobody has chosen in a new one, and is over since it was left at that `time`: as it would be now. */
  renewed?(values: Values, time: number): Partial<Values>
  /** Saves what has to be among its files by then. */
  prepare?(state: FormState<Values, Entry>, saving: Pick<Saving<Name>, 'changed' | 'role'>): Promise<unknown>
  request(values: Values, saving: Saving<Name>, state: FormState<Values, Entry>): { path: string; body: object }
  /** Submits the form where something has to be asked before, or told after. */
  submit?(
    state: FormState<Values, Entry> & { others: OthersOf<Values, Entry> },
    send: () => Promise<Whole | undefined>,
  ): Promise<Whole | undefined>
  /** What the hidden entry of a draft or a template can't hold. */
  options?(values: Values, role: HiddenRole, hidden: Entry): TemplateOptions
  /** What the address of a new one says besides. */
  newQuery?: () => string
  /** Where it is changed. */
  editUrl(entry: Entry): string
}
