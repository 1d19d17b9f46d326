import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/house/quorls.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { DayName, FoundEntry } from '@/entries/form/entryFormKind.ts'
import { lang } from '@/i18n/lang.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import type { TaskUpdate } from '@api/tasks/tasks.ts'

// What the forms of tasks and appointments have in common: both stand on days, and may repeat.

interface DayEvent {
  attachementPoolID?: Id
  attachements?: AttachmentRecord[]
}

export interface DayAnswer<Event> extends Answer {
  event: Event
  updateHistory?: TaskUpdate[]
}

export const timezoneOf = (quorlID: Id) => quorls.get()?.[quorlID]?.timezone

interface AnsweredFor {
  createrID: Id
  quorlID: Id
  isTemplate?: boolean
  rights: { delete?: boolean }
}

/** Its creator has left, and whoever answers for it in her place hands it on. */
export const needsCreater = (event?: AnsweredFor) =>
  Boolean(
    event?.rights.delete &&
    !event.isTemplate &&
    people.areSeen(event.quorlID) &&
    people.hasLeft(event.createrID, event.quorlID),
  )

/** Whoever changes a colleague's entry sets when that one is reminded. */
export function remindsCreater(event?: { createrID: Id; isTemplate?: boolean }): string {
  const isHers = !event || event.isTemplate || sameId(event.createrID, user.get()?.ID)
  if (isHers) return lang.t('Remind me', 'tasks')
  return lang.t('Remind %name', 'tasks', { '%name': people.getUserData(event.createrID)?.name ?? '' })
}

/** The entry that the address of its form names. */
export const dayToChange = ({ taskID, dayID, editMode }: Partial<Record<string, string>>): DayName | undefined =>
  Number(taskID)
    ? { taskID: taskID!, dayID: dayID ?? 0, editMode: editMode === 'future' ? 'future' : 'onlyMe' }
    : undefined

/** What holds a draft or a template has one day. */
export const dayOf = (name: DayName | Id): DayName =>
  typeof name === 'object' ? name : { taskID: name, dayID: 0, editMode: 'onlyMe' }

/** How they are read, and what the answers hold. */
export const dayEntries = <Event extends DayEvent>(path: string) => ({
  lockedAs: 'task' as const,
  filesPath: 'tasks/attachement',
  read(name: DayName | Id, isHidden: boolean) {
    const { taskID, dayID } = dayOf(name)
    return isHidden
      ? ajax(`${path}?taskID=${taskID}&dayID=${dayID}`, { quiet: true }).get<DayAnswer<Event>>()
      : ajax(path).post<DayAnswer<Event>>({ taskID, dayID })
  },
  stored: ({ taskID, dayID }: DayName) => ajax(path).getStored<DayAnswer<Event>>({ taskID, dayID }),
  entryIn: ({ event, updateHistory }: DayAnswer<Event>): FoundEntry<Event> => ({
    entry: event,
    files: { attachementPoolID: event.attachementPoolID ?? 0, attachements: event.attachements ?? [] },
    savedTime: updateHistory?.at(-1)?.createTime,
  }),
})
