import type { ShownType } from '@api/board/moduleTypes.ts'
import type { Component } from 'vue'
import ListModule from './list/ListModule.vue'
import StatisticModule from './statistic/StatisticModule.vue'

/** What draws each type that moduleTypes.ts doesn't put off: it takes the `module`, and puts all into a ModuleFrame. */
export const moduleComponents: Record<ShownType, Component> = {
  list: ListModule,
  statistics: StatisticModule,
}
