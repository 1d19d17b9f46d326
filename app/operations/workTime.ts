import { ajax } from '@/core/requests/ajax.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { hasValue, type Answer } from '@api/common.ts'
import type { WorkTimeEntry } from '@api/works/records.ts'
import type { BasicSettings } from '@api/works/settings.ts'

type Kind = WorkTimeEntry['type']

export interface WorkTimeButton {
  type: Kind
  state: 'start' | 'end'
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

export const readTimes = () => ajax('workTime/workTime.json').post<Answer & { result: WorkTimeEntry[] }>()

/** Gives whether the list of works has changed with it, or nothing when she thought better of it. */
export async function press(
  button: WorkTimeButton,
  settings: BasicSettings,
): Promise<{ reloadWork?: boolean } | undefined> {
  const endsShift = button.type === 'work' && button.state === 'end' && hasValue(settings.activateShiftOption)
  const isSure =
    !endsShift ||
    (await confirmModal.ask({
      headline: lang.t('End work for today', 'admin'),
      text: lang.t('End work for today and transfer tasks to next shift?', 'housekeeping'),
      yes: lang.t('End work', 'admin'),
      danger: true,
    }))
  if (!isSure) return undefined
  return ajax('workTime/workTimeSet').change<Answer & { reloadWork?: boolean }>(button)
}
