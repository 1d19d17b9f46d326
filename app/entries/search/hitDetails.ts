import { shallowRef, type Component } from 'vue'

/**
 * Shows the state of a task, and the date of an appointment, in the search results. Injected by main.ts: `entries/`
 * must not import from `tasks/`.
 */
export const hitDetails = shallowRef<Component>()
