import { shallowRef, type Component } from 'vue'

/** Tells how the room is in which something is to be done. It lives further up in the house, so main.ts hands it over. */
export const roomState = shallowRef<Component>()
