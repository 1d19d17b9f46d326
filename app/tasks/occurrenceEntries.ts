import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/org/quorls.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { OccurrenceRef, LoadedEntry } from '@/entries/form/entryFormKind.ts'
import { lang } from '@/i18n/lang.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import type { TaskUpdate } from '@api/tasks/tasks.ts'
import type { RepeatRule } from '@api/time/repeats.ts'
import { isRepeating } from './repeatText.ts'

// Shared by the forms of tasks and appointments: both have dates, and may repeat.

interface DayEvent {
  attachementPoolID?: Id
  attachements?: AttachmentRecord[]
}

export interface DayAnswer<Event> extends Answer {
  event: Event
  updateHistory?: TaskUpdate[]
}

export const timezoneOf = (quorlID: Id) => quorls.get()?.[quorlID]?.timezone

interface Owned {
  createrID: Id
  quorlID: Id
  isTemplate?: boolean
  rights: { delete?: boolean }
}

/**
 * Whether the user has to select a new author for the entry, because the previous one has left the hotel. Only users
 * who may delete the entry are asked.
 */
export const needsNewAuthor = (event?: Owned) =>
  Boolean(
    event?.rights.delete &&
    !event.isTemplate &&
    people.areSeen(event.quorlID) &&
    people.hasLeft(event.createrID, event.quorlID),
  )

/** Returns the label of the author's reminder: "me", or the author's name if a colleague edits the entry. */
export function authorReminderLabel(event?: { createrID: Id; isTemplate?: boolean }): string {
  const isOwn = !event || event.isTemplate || sameId(event.createrID, user.get()?.ID)
  if (isOwn) return lang.t('Remind me', 'tasks')
  return lang.t('Remind %name', 'tasks', { '%name': people.getUserData(event.createrID)?.name ?? '' })
}

/** Returns the occurrence that the form edits, as given by its URL. */
export const editedOccurrence = ({
  taskID,
  dayID,
  editMode,
}: Partial<Record<string, string>>): OccurrenceRef | undefined =>
  Number(taskID)
    ? { taskID: taskID!, dayID: dayID ?? 0, editMode: editMode === 'future' ? 'future' : 'onlyMe' }
    : undefined

/** Whether the form edits a single day of a series. Then it can't change how the series repeats. */
export const editsOneDay = (changed: OccurrenceRef | undefined, entry: { repeat?: RepeatRule } | undefined) =>
  changed?.editMode === 'onlyMe' && entry !== undefined && isRepeating(entry)

/**
 * Returns the occurrence to load. Drafts and templates are given by their ID alone, since they have a single
 * occurrence.
 */
export const occurrenceOf = (name: OccurrenceRef | Id): OccurrenceRef =>
  typeof name === 'object' ? name : { taskID: name, dayID: 0, editMode: 'onlyMe' }

/** Requests that load tasks or appointments for their forms, and where the responses contain the entry. */
export const dayEntries = <Event extends DayEvent>(path: string) => ({
  lockedAs: 'task' as const,
  filesPath: 'tasks/attachement',
  read(name: OccurrenceRef | Id, isHidden: boolean) {
    const { taskID, dayID } = occurrenceOf(name)
    return isHidden
      ? ajax(`${path}?taskID=${taskID}&dayID=${dayID}`, { quiet: true }).get<DayAnswer<Event>>()
      : ajax(path).post<DayAnswer<Event>>({ taskID, dayID })
  },
  stored: ({ taskID, dayID }: OccurrenceRef) => ajax(path).getStored<DayAnswer<Event>>({ taskID, dayID }),
  entryIn: ({ event, updateHistory }: DayAnswer<Event>): LoadedEntry<Event> => ({
    entry: event,
    files: { attachementPoolID: event.attachementPoolID ?? 0, attachements: event.attachements ?? [] },
    savedTime: updateHistory?.at(-1)?.createTime,
  }),
})
