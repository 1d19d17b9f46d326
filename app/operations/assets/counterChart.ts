import { getDateTimeText } from '@/core/time/dateTexts.ts'
import type { Chart } from '@/ui/charts/chart.ts'
import type { Asset, AssetMeasurement } from '@api/operations/assets.ts'
import { formatReading } from './assets.ts'

/** Maximum number of points in the chart. A screen has no pixels for more. */
const maxPoints = 800

/** Line chart of an asset's readings. */
export function counterChart(measurements: AssetMeasurement[], asset: Asset): Chart {
  const step = Math.ceil(measurements.length / maxPoints)
  // Count from the end, so that the latest reading is always included.
  const lastIndex = measurements.length - 1
  const shownMeasurements = measurements.filter((_, index) => (lastIndex - index) % step === 0)
  return {
    series: [{ name: asset.counterUnit ?? '', color: 'var(--q-primary)' }],
    rows: shownMeasurements.map(({ measurementTime, value }) => ({
      name: getDateTimeText(measurementTime),
      at: measurementTime,
      values: [Number(value)],
    })),
    textOf: value => formatReading(value, asset),
  }
}
