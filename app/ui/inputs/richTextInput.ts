import { shallowRef, type Component } from 'vue'

/** The rich text editor. Injected by main.ts, since `ui/` must not import from the folder that contains it. */
export const richTextInput = shallowRef<Component>()
