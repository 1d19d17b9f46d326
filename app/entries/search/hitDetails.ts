import { shallowRef, type Component } from 'vue'

/**
 * Component that shows the state of a task, or the date of an appointment, in the search results. Injected by main.ts,
 * since `entries/` must not import from `tasks/`.
 */
export const hitDetails = shallowRef<Component>()
