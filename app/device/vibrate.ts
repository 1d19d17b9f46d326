/** Milliseconds: on, off, on ... Devices that can't are silent. */
export const vibrate = (...pattern: number[]) => void navigator.vibrate?.(pattern)
