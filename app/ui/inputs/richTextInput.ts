import { shallowRef, type Component } from 'vue'

/** The input for texts with markup. It lives further up in the house, so main.ts hands it over. */
export const richTextInput = shallowRef<Component>()
