import { includesId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { groupBy } from '@api/groupBy.ts'
import type { HousekeepingLabel } from '@api/operations/works/labels.ts'
import type { SettingGroup } from '@api/operations/works/settings.ts'
import type { OperationsConfig } from '../qvFinishSetup.ts'

export interface PriorityUse {
  config: OperationsConfig
  settingGroups: SettingGroup[]
  /** "interval" is for labels that decide on which days of a stay a room is cleaned, "work" for all others. */
  mode?: 'interval' | 'work'
  hideLabelIds?: Id[]
}

export interface PriorityOption {
  value: number | null
  text: string
  /** Names of the labels and settings that already have this priority. */
  proposals: string[]
}

const isInterval = ({ role }: HousekeepingLabel) => role === 'interval' || role === 'greenOption'

/** Returns the names of the labels and room types that have this priority. */
function namesWithPriority(priority: number, use: PriorityUse): string[] {
  const { config, mode, hideLabelIds = [] } = use
  const isForIntervals = mode === 'interval'
  const labels = config.labels.filter(label => {
    if (Number(label.priority) !== priority || includesId(hideLabelIds, label.ID)) return false
    return isInterval(label) === isForIntervals
  })
  const labelNames = labels.map(({ name }) => name)
  // The priorities of intervals are only compared with each other.
  return isForIntervals ? labelNames : [...labelNames, ...settingsWithPriority(priority, use)]
}

/** Returns the settings of room types that have this priority, with their cases: "Suite (Departure, Stay)". */
function settingsWithPriority(priority: number, { config, settingGroups }: PriorityUse): string[] {
  const texts = new Set<string>()
  const groupsByRoomType = groupBy(settingGroups, ({ superSettingGroupID }) => String(superSettingGroupID))
  for (const groups of groupsByRoomType.values()) {
    const settings = groups
      .flatMap(({ workSettings }) => workSettings)
      .filter(setting => Number(setting.priority) === priority)
    if (!settings.length) continue
    const cases = settings.map(({ settingCondition }) => config.translateSettingConditionToText(settingCondition))
    texts.add(`${settings[0]!.name} (${lang.list([...new Set(cases)])})`)
  }
  return [...texts]
}

export function priorityOptions(use: PriorityUse): PriorityOption[] {
  const options: PriorityOption[] = [{ value: null, text: lang.t('Unset (default)', 'housekeeping'), proposals: [] }]
  for (let priority = 1; priority <= 10; priority++) {
    options.push({ value: priority, text: priorityText(priority), proposals: namesWithPriority(priority, use) })
  }
  return options
}

function priorityText(priority: number): string {
  if (priority === 1) return lang.t('1 (highest)', 'housekeeping')
  if (priority === 10) return lang.t('10 (lowest)', 'housekeeping')
  return String(priority)
}
