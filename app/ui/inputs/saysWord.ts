/**
 * In some languages, Enter and the arrow keys first say which word was meant. Only the number tells so everywhere: on Android
 * each word of any language is being composed until after Enter, and in Safari none is by then.
 */
export const saysWord = ({ keyCode }: KeyboardEvent): boolean => keyCode === 229
