import { shallowRef, type Component } from 'vue'

/**
 * Component that shows the status of the room in which a task has to be done. Injected by main.ts, since `tasks/` must
 * not import from `operations/`.
 */
export const roomState = shallowRef<Component>()
