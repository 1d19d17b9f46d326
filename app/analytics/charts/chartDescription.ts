import type { Component } from 'vue'
import type { ChartContext } from './chartContext.ts'

export interface ChartRequest {
  path: string
  body: object
}

/** A chart component with its props. */
export interface RenderedChart {
  component: Component
  props: object
}

/** Creates a `RenderedChart` and checks the props against the component's types. */
export const createChart = <Props extends object>(
  component: new () => { $props: Props },
  props: NoInfer<Props>,
): RenderedChart => ({
  component,
  props,
})

/** How to load and render a chart. `render` returns undefined if there is nothing to show. */
export interface ChartDescription<Answers extends unknown[] = never> {
  requests(context: ChartContext): ChartRequest[]
  /** Loads further data. `render` gets it as the last element, after the responses. */
  loadMore?(context: ChartContext): Promise<unknown>
  render(answers: Answers, context: ChartContext): RenderedChart | undefined
}
