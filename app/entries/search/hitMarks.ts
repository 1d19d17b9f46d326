import { shallowRef, type Component } from 'vue'

/** Draws how far a found task has come, and when a found appointment is. It lives further up in the house, so main.ts hands it over. */
export const hitMarks = shallowRef<Component>()
