import { getDateTimeText } from '@/core/time/dateTexts.ts'
import type { Chart } from '@/ui/charts/chart.ts'
import type { Asset, AssetMeasurement } from '@api/operations/assets.ts'
import { formatReading } from './assets.ts'

/** Maximum number of points in the chart. A screen has no pixels for more. */
const maxPoints = 800

/** Line chart of an asset's readings. */
export function counterChart(measurements: AssetMeasurement[], asset: Asset): Chart {
  const step = Math.ceil(measurements.length / maxPoints)
  return {
    series: [{ name: asset.counterUnit ?? '', color: 'var(--q-primary)' }],
    rows: measurements
      // Always include the latest reading.
      .filter((_, at, { length }) => (length - 1 - at) % step === 0)
      .map(({ measurementTime, value }) => ({
        name: getDateTimeText(measurementTime),
        at: measurementTime,
        values: [Number(value)],
      })),
    textOf: value => formatReading(value, asset),
  }
}
