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
  const user: OverviewTypeEntry = {
    key: 'user',
    name: hasValue(config?.basicSettings.preAssignment)
      ? lang.t('Work by users', 'housekeeping')
      : lang.t('Work by user', 'housekeeping'),
    shortName: lang.t('User work', 'housekeeping'),
  }
  const timeline: OverviewTypeEntry = { key: 'timeline', name: lang.t('Completion on timeline', 'housekeeping') }
  if (flavour === 'ppm') {
    const taskName = lang.t('Work by task', 'housekeeping')
    return [
      user,
      { key: 'task', name: taskName, shortName: taskName },
      { key: 'room', name: lang.t('Assets', 'assets') },
      timeline,
    ]
  }
  const compactName = lang.t('Rooms compact', 'housekeeping')
  return [
    {
      key: 'sections',
      name: lang.t('Rooms by section', 'housekeeping'),
      shortName: lang.t('Sections', 'housekeeping'),
    },
    { key: 'compact', name: compactName, shortName: compactName },
    user,
    { key: 'room', name: lang.t('Work by room', 'housekeeping') },
    timeline,
  ]
}

/**
 * Returns the selected group of workflows. By default, that is the group that cleans or inspects rooms, or else the
 * first one.
 */
export function selectedStepGroup({ dailySteps }: Pick<OperationsConfig, 'dailySteps'>, selectedGroup?: string) {
  const selectedStep = dailySteps.find(({ group }) => group === selectedGroup)
  const roomStep = dailySteps.findLast(
    ({ involvedRoutineTypes: types }) => types.includes('housekeeping') || types.includes('inspection'),
  )
  return selectedStep ?? roomStep ?? dailySteps[0]
}
