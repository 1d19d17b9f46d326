import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { OperationsConfig } from '../qvFinishSetup.ts'

/** The views in which the overview shows the work of a day. */
export type OverviewType = 'compact' | 'sections' | 'user' | 'room' | 'timeline' | 'task'

export interface OverviewTypeEntry {
  key: OverviewType
  name: string
  /** Label of the tab. Views without one are in the menu. */
  shortName?: string
}

export function overviewTypes(flavour: Flavour, config?: OperationsConfig): OverviewTypeEntry[] {
  const users = hasValue(config?.basicSettings.preAssignment)
    ? lang.t('Work by users', 'housekeeping')
    : lang.t('Work by user', 'housekeeping')
  const byUser: OverviewTypeEntry = { key: 'user', name: users, shortName: lang.t('User work', 'housekeeping') }
  const rooms = lang.t('Rooms compact', 'housekeeping')
  const byTask = lang.t('Work by task', 'housekeeping')
  const others: OverviewTypeEntry[] = [
    { key: 'room', name: flavour === 'ppm' ? lang.t('Assets', 'assets') : lang.t('Work by room', 'housekeeping') },
    { key: 'timeline', name: lang.t('Completion on timeline', 'housekeeping') },
  ]
  if (flavour === 'ppm') return [byUser, { key: 'task', name: byTask, shortName: byTask }, ...others]
  return [
    {
      key: 'sections',
      name: lang.t('Rooms by section', 'housekeeping'),
      shortName: lang.t('Sections', 'housekeeping'),
    },
    { key: 'compact', name: rooms, shortName: rooms },
    byUser,
    ...others,
  ]
}

/**
 * Returns the selected group of workflows. By default, that is the group that cleans or inspects rooms, or else the
 * first one.
 */
export function selectedStepGroup({ dailySteps }: Pick<OperationsConfig, 'dailySteps'>, wanted?: string) {
  return (
    dailySteps.find(({ group }) => group === wanted) ??
    dailySteps.findLast(({ involvedRoutineTypes: types }) =>
      types.some(type => type === 'housekeeping' || type === 'inspection'),
    ) ??
    dailySteps[0]
  )
}
