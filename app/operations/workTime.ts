import { ajax } from '@/core/requests/ajax.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { PendingAnswer } from '@/tasks/checklists/answers/localAnswers.ts'
import { answerStore } from '@/tasks/checklists/answers/answerStore.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { hasValue, type Answer } from '@api/common.ts'
import type { OwnTimes, WorkTimeEntry, WorkTimeRequest } from '@api/operations/works/records.ts'
import type { BasicSettings } from '@api/operations/works/settings.ts'
import { isToDo } from '@api/operations/works/steps.ts'
import { withConfirmedSteps } from './applyStep.ts'
import { apiBase } from './detail/workChecklists.ts'
import { cachedWork } from './prefetchWork.ts'

type Kind = WorkTimeEntry['type']

export type WorkTimeButton = Pick<WorkTimeRequest, 'type' | 'state'>

/** Key of working times and breaks in the offline queue. */
export const workTimesKey = 'work times'

/** Adds the start and end times that are still queued on this device. */
export function withPendingTimes(storedEntries: WorkTimeEntry[]): WorkTimeEntry[] {
  let entries = storedEntries
  for (const { body } of pendingChanges.ofPage(workTimesKey)) {
    const { type, state, createTime: time = 0 } = body as WorkTimeRequest
    entries = state === 'start' ? [...entries, { type, userID: 0, startTime: time }] : endEntries(entries, type, time)
  }
  return entries
}

/** Ends the current working time or break. The end of the working time also ends a break. */
const endEntries = (entries: WorkTimeEntry[], type: Kind, endTime: number): WorkTimeEntry[] =>
  entries.map(entry => {
    const isAffected = entry.type === type || type === 'work'
    return isAffected && !entry.endTime ? { ...entry, endTime } : entry
  })

const isRunning = (entries: WorkTimeEntry[], type: Kind) => entries.some(entry => entry.type === type && !entry.endTime)

/**
 * Returns the buttons for starting and ending working time and breaks, depending on which of them the hotel records.
 */
export function timeButtons(
  { enableWorkTimeButtons, enableBreakTimeButtons }: BasicSettings,
  entries: WorkTimeEntry[],
): WorkTimeButton[] {
  const isWorking = isRunning(entries, 'work')
  const isResting = isRunning(entries, 'pause')
  const work = { type: 'work', state: isWorking ? 'end' : 'start' } as const
  const pause = { type: 'pause', state: isResting ? 'end' : 'start' } as const
  const recordsWork = hasValue(enableWorkTimeButtons)
  const recordsBreaks = hasValue(enableBreakTimeButtons)
  if (!recordsBreaks) return recordsWork ? [work] : []
  if (!recordsWork) return [pause]
  // Breaks are only possible while working, and the working time only ends after a break.
  if (!isWorking) return [work]
  return isResting ? [pause] : [pause, work]
}

export function timeButtonText({ type, state }: WorkTimeButton): string {
  const isStart = state === 'start'
  if (type === 'work') return isStart ? lang.t('Start work', 'housekeeping') : lang.t('End work', 'housekeeping')
  return isStart ? lang.t('Take a break', 'housekeeping') : lang.t('End break', 'housekeeping')
}

/** Returns the checklists with queued answers that will start the work in their rooms. */
function pendingChecklists(): string[] {
  const startingAnswers = answerStore.value.waiting.filter(willStartWork)
  return [...new Set(startingAnswers.map(({ place }) => place))]
}

/** Whether a queued answer is about a room where nobody is working yet. */
function willStartWork({ apiBase: answerBase, request }: PendingAnswer): boolean {
  if (answerBase !== apiBase) return false
  const work = cachedWork(String(request.item.workGroupID))?.work
  const status = work ? withConfirmedSteps(work).workStatus : 'open'
  return isToDo(status) || status === 'paused'
}

export const loadWorkTimes = () => ajax('workTime/workTime.json').postc<OwnTimes>()

/**
 * Starts or ends working time or a break. Returns whether the list of work has changed, or undefined if the user
 * cancelled or the request was queued offline.
 */
export async function setWorkTime(
  button: WorkTimeButton,
  { leavesRooms }: OwnTimes,
): Promise<{ reloadWork?: boolean } | undefined> {
  const endsShift = button.type === 'work' && button.state === 'end' && leavesRooms
  if (endsShift) {
    const isSure = await confirmModal.ask({
      headline: lang.t('End work for today', 'admin'),
      text: lang.t('End work for today and transfer tasks to next shift?', 'housekeeping'),
      yes: lang.t('End work', 'admin'),
      danger: true,
    })
    if (!isSure) return undefined
  }
  return pendingChanges.addAndWait<Answer & { reloadWork?: boolean }>({
    path: 'workTime/workTimeSet',
    body: button,
    title: lang.labelled(timeButtonText(button), getTimeText(new Date())),
    about: workTimesKey,
    // Send queued answers first. Otherwise, a room that was only just started would pass to the next shift.
    after: endsShift ? pendingChecklists() : [],
  })
}
