import { shallowReactive } from 'vue'
import type { RouteLocationRaw } from 'vue-router'

export interface SettingsEntry {
  to: RouteLocationRaw
  icon: string
  /** The title in the user's language, like `about`. */
  title: string
  about: string
}

/**
 * Further entries of the settings page, registered by other modules. Each function returns those that the user may
 * open.
 */
export const settingsEntries = shallowReactive<(() => SettingsEntry[])[]>([])
