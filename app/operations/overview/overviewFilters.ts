import { lang } from '@/i18n/lang.ts'
import { choice, text } from '@/ui/list/filterFields.ts'
import type { ListFilters } from '@/ui/list/filters.ts'
import type { SettingGroup } from '@api/operations/works/settings.ts'
import { knowsGuests, searchedName } from '../flavours.ts'
import type { House } from '../qvFinishSetup.ts'
import type { WorksPlace } from '../useWorksPlace.ts'
import { worksFilters } from '../worksFilters.ts'
import type { DayFilter } from './dayModel.ts'
import { noFilter } from './overviewMemory.ts'

const names = ['search', 'settingGroup', 'frontOfficeStatus'] as const

/** Beside day and hotel: a room's number, its type, and whether a guest is in it. */
export function overviewFilters(
  place: WorksPlace,
  filter: DayFilter,
  known: () => { house?: House; settingGroups: SettingGroup[] },
): ListFilters {
  const all = { value: '', label: lang.t('All', 'housekeeping') }
  function roomTypes() {
    const { house, settingGroups } = known()
    const own = settingGroups.filter(({ routineID, workUnits }) => house?.getRoutineByID(routineID) && workUnits.length)
    const found = new Map(own.map(({ superSettingGroupID, name }) => [String(superSettingGroupID), name]))
    return [...found].map(([value, label]) => ({ value, label }))
  }
  return worksFilters(place, {
    more: () => [
      text({ name: 'search', label: searchedName(place.flavour) }),
      ...(roomTypes().length > 1
        ? [
            choice({
              name: 'settingGroup',
              label: place.flavour === 'ppm' ? lang.t('Task', 'housekeeping') : lang.t('Room type', 'housekeeping'),
              options: [all, ...roomTypes()],
              folded: true,
            }),
          ]
        : []),
      ...(place.flavour !== 'ppm' && knowsGuests(place.quorlID.value)
        ? [
            choice({
              name: 'frontOfficeStatus',
              label: lang.t('Guests', 'housekeeping'),
              options: [
                all,
                { value: 'vacant', label: lang.t('Vacant', 'housekeeping') },
                { value: 'occupied', label: lang.t('Occupied', 'housekeeping') },
              ],
            }),
          ]
        : []),
    ],
    texts: () => Object.fromEntries(names.map(name => [name, filter[name]])),
    set: changes => names.forEach(name => changes[name] !== undefined && (filter[name] = changes[name]!)),
    reset: () => Object.assign(filter, { ...noFilter(), states: undefined, chosen: undefined, userID: undefined }),
  })
}
