/** The item in which the user is typing. */
export interface Line {
  isFilled: boolean
  isFirst: boolean
  /** Whether no filled item follows. */
  isEnd: boolean
  isLast: boolean
  /** Whether the user has typed since the item was opened. */
  isTyped: boolean
}

/**
 * Returns what a key does in an item: "next" goes on to the next item, "remove" deletes the empty one. Otherwise the
 * browser handles the key, so that Tab still leads to an item's settings, and out of the list.
 */
export function keyAction(
  key: string,
  { isFilled, isFirst, isEnd, isLast, isTyped }: Line,
): 'next' | 'remove' | undefined {
  if (key === 'Backspace') return isFilled || isFirst ? undefined : 'remove'
  if (!isFilled) return undefined
  return key === 'Enter' || (key === 'Tab' && (isLast || (isEnd && isTyped))) ? 'next' : undefined
}
