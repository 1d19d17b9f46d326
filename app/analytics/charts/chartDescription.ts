import type { SegmentOptions } from '@/operations/overview/statusSegments.ts'
import type { HousekeepingStatusCounts } from '@/operations/overview/statusCounts.ts'
import type { House } from '@/operations/qvFinishSetup.ts'
import type { Chart, ChartCenter } from '@/ui/charts/chart.ts'
import type { ChartPlace } from './chartPlace.ts'
import type { NodeCount } from './typeCount.ts'

export interface ChartRequest {
  path: string
  body: object
}

/** What is drawn, and how. */
export type Drawing =
  | { shape: 'bars'; chart: Chart; isUpright?: boolean; isApart?: boolean }
  | { shape: 'lines'; chart: Chart }
  | { shape: 'ring'; chart: Chart; isPie?: boolean; isPale?: boolean; center?: ChartCenter }
  | { shape: 'tree'; place: ChartPlace; counted: NodeCount[]; typed: NodeCount[] }
  | {
      shape: 'rooms'
      predefinedStats: HousekeepingStatusCounts
      house: House
      options: SegmentOptions
      diagramType?: 'pie'
      center: { value: number; text: string }
    }

/** One chart: what it asks the server, and what is drawn of the answers. Nothing when there is nothing to draw. */
export interface ChartDescription<Answers extends unknown[] = never> {
  ask(place: ChartPlace): ChartRequest[]
  /** It speaks as the hotel's housekeeping does: the house comes after the answers. */
  isOfRooms?: true
  draw(answers: Answers, place: ChartPlace): Drawing | undefined
}
