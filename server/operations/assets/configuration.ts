import { outOfUseStatuses, type AssetConfiguration } from '../../../api/operations/assets.ts'
import type { Texts } from '../../core/texts.ts'
import type { AssetRow } from './rows.ts'

export const statusOfReplaced = 'replaced'

export const isOutOfUse = ({ status }: Pick<AssetRow, 'status'>): boolean =>
  (JSON.parse(status) as string[]).some(key => outOfUseStatuses.includes(key))

/** Returns the options of the select fields in the forms of assets. */
export const configurationIn = ({ t }: Texts): AssetConfiguration => ({
  statuses: [
    { key: 'inUse', label: t('In use', 'asset') },
    { key: 'outOfOrder', label: t('Out of order', 'asset') },
    { key: 'inStore', label: t('In store', 'asset') },
    { key: statusOfReplaced, label: t('Replaced', 'asset') },
    { key: 'disposed', label: t('Disposed of', 'asset') },
  ],
  counterTypes: [
    { key: 'electricity', label: t('Electricity', 'asset'), units: ['kWh', 'MWh'] },
    { key: 'gas', label: t('Gas', 'asset'), units: ['m³', 'kWh'] },
    { key: 'water', label: t('Water', 'asset'), units: ['m³', 'l'] },
    { key: 'heat', label: t('Heat', 'asset'), units: ['kWh', 'MWh'] },
    { key: 'oil', label: t('Oil', 'asset'), units: ['l'] },
    { key: 'operatingHours', label: t('Operating hours', 'asset'), units: ['h'] },
    { key: 'distance', label: t('Distance', 'asset'), units: ['km'] },
  ],
  measurementTypes: [
    { key: 'meterReading', label: t('Meter reading', 'asset') },
    { key: 'consumption', label: t('Consumption', 'asset') },
  ],
})

/** Returns a function that looks up the label of an option. */
export function optionLabels(texts: Texts) {
  const configuration = configurationIn(texts)
  return (list: 'statuses' | 'counterTypes', key: string | null) =>
    configuration[list].find(one => one.key === key)?.label ?? key ?? ''
}
