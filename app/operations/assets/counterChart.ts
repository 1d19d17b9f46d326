import { getDateTimeText } from '@/core/time/dateTexts.ts'
import type { Chart } from '@/ui/charts/chart.ts'
import type { Asset, AssetMeasurement } from '@api/operations/assets.ts'
import { readingText } from './assets.ts'

/** More than there are dots on a screen. */
const mostPoints = 800

/** What a counter showed, as a line. */
export function counterChart(measurements: AssetMeasurement[], asset: Asset): Chart {
  const step = Math.ceil(measurements.length / mostPoints)
  return {
    series: [{ name: asset.counterUnit ?? '', color: 'var(--q-primary)' }],
    rows: measurements
      // The latest is always there.
      .filter((_, at, { length }) => (length - 1 - at) % step === 0)
      .map(({ measurementTime, value }) => ({
        name: getDateTimeText(measurementTime),
        at: measurementTime,
        values: [Number(value)],
      })),
    textOf: value => readingText(value, asset),
  }
}
