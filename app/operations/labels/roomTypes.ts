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

function kindOf(group: SettingGroup, flavour: Flavour): RoomKind {
  if (flavour === 'ppm') return 'assets'
  return !group.assetTypeID && isForCommonAreas(group) ? 'commonAreas' : 'rooms'
}

const isForCommonAreas = ({ workSettings }: SettingGroup) => workSettings[0]?.settingCondition === 'commonArea'

/** Returns the room types of these workflows. Each workflow has its own settings for a room type. */
export function roomTypesOf(settingGroups: SettingGroup[], routines: Routine[], flavour: Flavour): RoomType[] {
  // The group "all" isn't a room type: it contains every room.
  const groupsOfTypes = settingGroups.filter(
    ({ routineID, type }) => type !== 'all' && routines.some(({ ID }) => sameId(ID, routineID)),
  )
  const groupsByType = groupBy(groupsOfTypes, ({ superSettingGroupID }) => Number(superSettingGroupID))
  return [...groupsByType].map(([ID, groups]) => ({
    ID,
    name: groups[0]!.name,
    kind: kindOf(groups[0]!, flavour),
    groups,
  }))
}

interface LabelUsage {
  /** Name of the workflow. */
  routine: string
  /** Names of the room types with this label. Undefined if the label applies to all of them. */
  roomTypes?: string[]
}

/** Returns the workflows in which a label is used. */
export function labelUsage(labelID: Id, routines: Routine[], settingGroups: SettingGroup[]): LabelUsage[] {
  const usage: LabelUsage[] = []
  for (const { ID, name } of routines) {
    const groups = settingGroups.filter(({ routineID }) => sameId(routineID, ID))
    const groupsWithLabel = groups.filter(group => hasLabel(group, labelID))
    if (!groupsWithLabel.length) continue

    // A label that is only used in guest rooms doesn't have to apply to common areas to be used everywhere.
    const comparableGroups = groups.filter(group =>
      groupsWithLabel.some(groupWithLabel => isForCommonAreas(groupWithLabel) === isForCommonAreas(group)),
    )
    const isEverywhere =
      groupsWithLabel.length === comparableGroups.length || groupsWithLabel.some(({ type }) => type === 'all')
    usage.push({ routine: name, roomTypes: isEverywhere ? undefined : groupsWithLabel.map(group => group.name) })
  }
  return usage
}

const hasLabel = ({ workSettings }: SettingGroup, labelID: Id) =>
  workSettings.some(({ labelSettings }) => labelSettings.some(setting => sameId(setting.labelID, labelID)))
