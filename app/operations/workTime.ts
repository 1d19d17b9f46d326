import { ajax } from '@/core/requests/ajax.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { WaitingAnswer } from '@/tasks/checklists/answers/answerLog.ts'
import { deviceLog } from '@/tasks/checklists/answers/deviceLog.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { hasValue, type Answer } from '@api/common.ts'
import type { OwnTimes, WorkTimeEntry, WorkTimeRequest } from '@api/operations/works/records.ts'
import type { BasicSettings } from '@api/operations/works/settings.ts'
import { isToDo } from '@api/operations/works/steps.ts'
import { withTaken } from './afterStep.ts'
import { apiBase } from './detail/workChecklists.ts'
import { keptWork } from './readWork.ts'

type Kind = WorkTimeEntry['type']

export type WorkTimeButton = Pick<WorkTimeRequest, 'type' | 'state'>

/** Under this name they wait for a connection. */
export const ownTimes = 'work times'

/** Her times with what she has tapped without a connection. */
export function withWaiting(entries: WorkTimeEntry[]): WorkTimeEntry[] {
  const tapped = waitingChanges.about(ownTimes).map(({ body }) => body as WorkTimeRequest)
  return tapped.reduce((times, { type, state, createTime: time = 0 }) => {
    if (state === 'start') return [...times, { type, userID: 0, startTime: time }]
    const ends = (one: WorkTimeEntry) => !one.endTime && (one.type === type || type === 'work')
    return times.map(one => (ends(one) ? { ...one, endTime: time } : one))
  }, entries)
}

const isRunning = (entries: WorkTimeEntry[], type: Kind) => entries.some(one => one.type === type && !one.endTime)

/** What one can do next with one's work time and breaks, as far as the hotel keeps them. */
export function timeButtons(
  { enableWorkTimeButtons, enableBreakTimeButtons }: BasicSettings,
  entries: WorkTimeEntry[],
): WorkTimeButton[] {
  const isWorking = isRunning(entries, 'work')
  const isResting = isRunning(entries, 'pause')
  const work = { type: 'work', state: isWorking ? 'end' : 'start' } as const
  const rest = { type: 'pause', state: isResting ? 'end' : 'start' } as const
  const keepsWork = hasValue(enableWorkTimeButtons)
  if (!hasValue(enableBreakTimeButtons)) return keepsWork ? [work] : []
  if (!keepsWork) return [rest]
  if (!isWorking) return [work]
  return isResting ? [rest] : [rest, work]
}

export const timeButtonText = ({ type, state }: WorkTimeButton) =>
  type === 'work'
    ? state === 'start'
      ? lang.t('Start work', 'housekeeping')
      : lang.t('End work', 'housekeeping')
    : state === 'start'
      ? lang.t('Take a break', 'housekeeping')
      : lang.t('End break', 'housekeeping')

/** The checklists of rooms that count as begun once the hotel has her answers. */
function answeredRooms(): string[] {
  const begins = ({ apiBase: base, request }: WaitingAnswer) => {
    const work = keptWork(String(request.item.workGroupID))?.work
    const status = work ? withTaken(work).workStatus : 'open'
    return base === apiBase && (isToDo(status) || status === 'paused')
  }
  return [...new Set(deviceLog.value.waiting.filter(begins).map(({ place }) => place))]
}

export const readTimes = () => ajax('workTime/workTime.json').postc<OwnTimes>()

/** Gives whether the list of works has changed with it, or nothing when she thought better of it, or it has to wait. */
export async function press(
  button: WorkTimeButton,
  { leavesRooms }: OwnTimes,
): Promise<{ reloadWork?: boolean } | undefined> {
  const endsShift = button.type === 'work' && button.state === 'end' && leavesRooms
  const isSure =
    !endsShift ||
    (await confirmModal.ask({
      headline: lang.t('End work for today', 'admin'),
      text: lang.t('End work for today and transfer tasks to next shift?', 'housekeeping'),
      yes: lang.t('End work', 'admin'),
      danger: true,
    }))
  if (!isSure) return undefined
  return waitingChanges.ask<Answer & { reloadWork?: boolean }>({
    path: 'workTime/workTimeSet',
    body: button,
    title: lang.labelled(timeButtonText(button), getTimeText(new Date())),
    about: ownTimes,
    // A room in which she has only taken a photo so far would go to the next shift.
    after: endsShift ? answeredRooms() : [],
  })
}
