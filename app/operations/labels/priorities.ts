import { sameId } from '@/core/text.ts'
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

function namesWithPriority(value: number, { config, settingGroups, mode, hideLabelIds = [] }: PriorityUse): string[] {
  const labels = config.labels.filter(
    label =>
      Number(label.priority) === value &&
      isInterval(label) === (mode === 'interval') &&
      !hideLabelIds.some(ID => sameId(ID, label.ID)),
  )
  const settings = [...groupBy(settingGroups, one => String(one.superSettingGroupID)).values()].flatMap(groups => {
    const own = groups.flatMap(({ workSettings }) => workSettings).filter(one => Number(one.priority) === value)
    const cases = new Set(own.map(({ settingCondition }) => config.translateSettingConditionToText(settingCondition)))
    return own.length ? [`${own[0]!.name} (${lang.list([...cases])})`] : []
  })
  return [...labels.map(({ name }) => name), ...(mode === 'interval' ? [] : new Set(settings))]
}

export const priorityOptions = (use: PriorityUse): PriorityOption[] => [
  { value: null, text: lang.t('Unset (default)', 'housekeeping'), proposals: [] },
  ...Array.from({ length: 10 }, (_, at) => at + 1).map(value => ({
    value,
    text:
      value === 1
        ? lang.t('1 (highest)', 'housekeeping')
        : value === 10
          ? lang.t('10 (lowest)', 'housekeeping')
          : String(value),
    proposals: namesWithPriority(value, use),
  })),
]
