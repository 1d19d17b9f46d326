import type { ModuleType } from '@api/dashboard/records.ts'
import type { Component } from 'vue'
import AnnouncementsModule from './announcements/AnnouncementsModule.vue'
import HomeModule from './home/HomeModule.vue'
import AppointmentsModule from './appointments/AppointmentsModule.vue'
import BookmarksModule from './bookmarks/BookmarksModule.vue'
import ListModule from './list/ListModule.vue'
import StatisticModule from './statistic/StatisticModule.vue'
import ActivityStreamModule from './stream/ActivityStreamModule.vue'
import TipsModule from './tips/TipsModule.vue'

/** The component of each module type. It takes the `module` as a prop and renders a ModuleFrame. */
export const moduleComponents: Record<ModuleType, Component> = {
  list: ListModule,
  statistics: StatisticModule,
  home: HomeModule,
  tippUpdate: TipsModule,
  announcements: AnnouncementsModule,
  activityStream: ActivityStreamModule,
  memorized: BookmarksModule,
  currentAppointments: AppointmentsModule,
}
