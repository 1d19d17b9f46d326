import type { Component } from 'vue'
import type { ChartPlace } from './chartPlace.ts'

export interface ChartRequest {
  path: string
  body: object
}

/** A component and what it is given. */
export interface Drawing {
  shape: Component
  look: object
}

/** Sees to it that the component gets what it needs. */
export const drawn = <Props extends object>(shape: new () => { $props: Props }, look: NoInfer<Props>): Drawing => ({
  shape,
  look,
})

/** One chart: what it asks the server, and what is drawn of the answers. Nothing when there is nothing to draw. */
export interface ChartDescription<Answers extends unknown[] = never> {
  ask(place: ChartPlace): ChartRequest[]
  /** What it has to know besides; it comes after the answers. */
  more?(place: ChartPlace): Promise<unknown>
  draw(answers: Answers, place: ChartPlace): Drawing | undefined
}
