/**
 * Whether the key belongs to an input method. In some languages, Enter and the arrow keys first select the word that is
 * meant. Only the key code is reliable: on Android, every word of any language is being composed until after Enter, and
 * in Safari the composition has already ended by then.
 */
export const isImeKey = ({ keyCode }: KeyboardEvent): boolean => keyCode === 229
