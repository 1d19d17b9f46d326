import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import { groupBy } from '@api/groupBy.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { Routine, SettingGroup } from '@api/operations/works/settings.ts'

export type RoomKind = 'rooms' | 'commonAreas' | 'assets'

/** A room type with its settings in all workflows. */
export interface RoomType {
  ID: number
  name: string
  kind: RoomKind
  groups: SettingGroup[]
}

function kindOf({ assetTypeID, workSettings }: SettingGroup, flavour: Flavour): RoomKind {
  if (flavour === 'ppm') return 'assets'
  return !assetTypeID && workSettings[0]?.settingCondition === 'commonArea' ? 'commonAreas' : 'rooms'
}

export function roomTypesOf(settingGroups: SettingGroup[], routines: Routine[], flavour: Flavour): RoomType[] {
  const own = settingGroups.filter(
    ({ routineID, type }) => type !== 'all' && routines.some(({ ID }) => sameId(ID, routineID)),
  )
  return [...groupBy(own, ({ superSettingGroupID }) => Number(superSettingGroupID))].map(([ID, groups]) => ({
    ID,
    name: groups[0]!.name,
    kind: kindOf(groups[0]!, flavour),
    groups,
  }))
}

const isCommon = ({ workSettings }: SettingGroup) => workSettings[0]?.settingCondition === 'commonArea'

/**
 * Returns the workflows in which a label is used, with the names of the room types concerned. The names are undefined
 * if the label applies to all room types.
 */
export function labelUsage(labelID: Id, routines: Routine[], settingGroups: SettingGroup[]) {
  return routines.flatMap(({ ID, name }) => {
    const all = settingGroups.filter(({ routineID }) => sameId(routineID, ID))
    const own = all.filter(({ workSettings }) =>
      workSettings.some(({ labelSettings }) => labelSettings.some(one => sameId(one.labelID, labelID))),
    )
    if (!own.length) return []
    const alike = all.filter(group => own.some(one => isCommon(one) === isCommon(group)))
    const isEverywhere = own.length === alike.length || own.some(({ type }) => type === 'all')
    return [{ routine: name, roomTypes: isEverywhere ? undefined : own.map(group => group.name) }]
  })
}
