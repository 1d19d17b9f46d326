import { shallowReactive } from 'vue'
import type { RouteLocationRaw } from 'vue-router'

export interface SettingsEntry {
  to: RouteLocationRaw
  icon: string
  /** Already translated, as is what stands below it. */
  title: string
  about: string
}

/** What else is found under "Settings": whoever has a page there tells it, for those who may open it. */
export const settingsEntries = shallowReactive<(() => SettingsEntry[])[]>([])
