import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { House } from '../qvFinishSetup.ts'

/** The ways in which a day can be looked at. */
export type OverviewType = 'compact' | 'sections' | 'user' | 'room' | 'timeline' | 'task'

export interface OverviewTypeEntry {
  key: OverviewType
  name: string
  /** In the tabs. Those without one are behind the three dots. */
  shortName?: string
}

export function overviewTypes(flavour: Flavour, house?: House): OverviewTypeEntry[] {
  const users = hasValue(house?.basicSettings.preAssignment)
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

/** Without a wish, the group that cleans and inspects rooms shows; where none does, the first. */
export function shownGroup({ dailySteps }: Pick<House, 'dailySteps'>, wanted?: string) {
  return (
    dailySteps.find(({ group }) => group === wanted) ??
    dailySteps.findLast(({ involvedRoutineTypes: types }) =>
      types.some(type => type === 'housekeeping' || type === 'inspection'),
    ) ??
    dailySteps[0]
  )
}
