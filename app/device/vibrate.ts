/** `pattern` is in milliseconds: on, off, on ... Does nothing on devices that can't vibrate. */
export const vibrate = (...pattern: number[]) => void navigator.vibrate?.(pattern)
