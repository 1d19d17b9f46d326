import { lang } from '@/i18n/lang.ts'
import { selectFilterField, textFilterField } from '@/ui/list/filterFields.ts'
import type { ListFilters } from '@/ui/list/filters.ts'
import type { SettingGroup } from '@api/operations/works/settings.ts'
import { knowsGuests, searchLabel } from '../flavours.ts'
import type { OperationsConfig } from '../qvFinishSetup.ts'
import type { HotelDay } from '../useHotelDay.ts'
import { worksFilters } from '../worksFilters.ts'
import type { DayFilter } from './dayModel.ts'
import { emptyFilter } from './overviewMemory.ts'

const names = ['search', 'settingGroup', 'frontOfficeStatus'] as const

/** Filters in addition to day and hotel: the room's name, its type, and whether a guest is there. */
export function overviewFilters(
  hotelDay: HotelDay,
  filter: DayFilter,
  known: () => { config?: OperationsConfig; settingGroups: SettingGroup[] },
): ListFilters {
  const all = { value: '', label: lang.t('All', 'housekeeping') }
  function roomTypes() {
    const { config, settingGroups } = known()
    const usedGroups = settingGroups.filter(
      ({ routineID, workUnits }) => config?.getRoutineByID(routineID) && workUnits.length,
    )
    const typeNames = new Map(usedGroups.map(({ superSettingGroupID, name }) => [String(superSettingGroupID), name]))
    return [...typeNames].map(([value, label]) => ({ value, label }))
  }
  return worksFilters(hotelDay, {
    more: () => [
      textFilterField({ name: 'search', label: searchLabel(hotelDay.flavour) }),
      ...(roomTypes().length > 1
        ? [
            selectFilterField({
              name: 'settingGroup',
              label: hotelDay.flavour === 'ppm' ? lang.t('Task', 'housekeeping') : lang.t('Room type', 'housekeeping'),
              options: [all, ...roomTypes()],
              folded: true,
            }),
          ]
        : []),
      ...(hotelDay.flavour !== 'ppm' && knowsGuests(hotelDay.quorlID.value)
        ? [
            selectFilterField({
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
    reset: () => Object.assign(filter, { ...emptyFilter(), states: undefined, chosen: undefined, userID: undefined }),
  })
}
