import { lang } from '@/i18n/lang.ts'
import type { FieldOption } from '@/ui/forms/formFields.ts'
import { selectFilterField, textFilterField, type FilterField, type FilterParams } from '@/ui/list/filterFields.ts'
import type { ListFilters } from '@/ui/list/filters.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { SettingGroup } from '@api/operations/works/settings.ts'
import { knowsGuests, searchLabel } from '../flavours.ts'
import type { OperationsConfig } from '../qvFinishSetup.ts'
import type { HotelDay } from '../useHotelDay.ts'
import { worksFilters } from '../worksFilters.ts'
import type { DayFilter } from './dayModel.ts'
import { emptyFilter } from './overviewMemory.ts'

const filterNames = ['search', 'settingGroup', 'frontOfficeStatus'] as const

/** Filters in addition to day and hotel: the room's name, its type, and whether a guest is there. */
export function overviewFilters(
  hotelDay: HotelDay,
  filter: DayFilter,
  getData: () => { config?: OperationsConfig; settingGroups: SettingGroup[] },
): ListFilters {
  const { flavour, quorlID } = hotelDay

  function fields(): FilterField[] {
    const shownFields = [textFilterField({ name: 'search', label: searchLabel(flavour) })]
    const { config, settingGroups } = getData()
    const roomTypes = roomTypeOptions(settingGroups, config)
    if (roomTypes.length > 1) shownFields.push(roomTypeField(flavour, roomTypes))
    if (flavour !== 'ppm' && knowsGuests(quorlID.value)) shownFields.push(guestField())
    return shownFields
  }

  function set(changes: Partial<FilterParams>) {
    for (const name of filterNames) {
      const value = changes[name]
      if (value !== undefined) filter[name] = value
    }
  }

  return worksFilters(hotelDay, {
    more: fields,
    texts: () => Object.fromEntries(filterNames.map(name => [name, filter[name]])),
    set,
    reset: () => Object.assign(filter, emptyFilter()),
  })
}

/** Returns the types of rooms, or the tasks of assets. Each is offered once, though several routines may have it. */
function roomTypeOptions(settingGroups: SettingGroup[], config?: OperationsConfig): FieldOption<string>[] {
  const usedGroups = settingGroups.filter(
    ({ routineID, workUnits }) => config?.getRoutineByID(routineID) && workUnits.length,
  )
  const namesByID = new Map(usedGroups.map(({ superSettingGroupID, name }) => [String(superSettingGroupID), name]))
  return [...namesByID].map(([value, label]) => ({ value, label }))
}

const allOption = () => ({ value: '', label: lang.t('All', 'housekeeping') })

const roomTypeField = (flavour: Flavour, roomTypes: FieldOption<string>[]): FilterField =>
  selectFilterField({
    name: 'settingGroup',
    label: flavour === 'ppm' ? lang.t('Task', 'housekeeping') : lang.t('Room type', 'housekeeping'),
    options: [allOption(), ...roomTypes],
    folded: true,
  })

const guestField = (): FilterField =>
  selectFilterField({
    name: 'frontOfficeStatus',
    label: lang.t('Guests', 'housekeeping'),
    options: [
      allOption(),
      { value: 'vacant', label: lang.t('Vacant', 'housekeeping') },
      { value: 'occupied', label: lang.t('Occupied', 'housekeeping') },
    ],
  })
