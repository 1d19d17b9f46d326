/** The item in which the user is typing. */
export interface Line {
  isFilled: boolean
  isFirst: boolean
  /** Whether all following items are empty. */
  isEnd: boolean
  isLast: boolean
  /** Whether the user has typed anything since opening the item. */
  isTyped: boolean
}

/**
 * Returns what a key does in an item of the checklist editor: "next" goes to the next item, "remove" deletes the empty
 * item. Otherwise the browser handles the key, so that Tab still leads to the settings of an item, and out of the list.
 */
export function keyAction(
  key: string,
  { isFilled, isFirst, isEnd, isLast, isTyped }: Line,
): 'next' | 'remove' | undefined {
  if (key === 'Backspace') return isFilled || isFirst ? undefined : 'remove'
  if (!isFilled) return undefined
  if (key === 'Enter') return 'next'
  const isListContinued = isLast || (isEnd && isTyped)
  return key === 'Tab' && isListContinued ? 'next' : undefined
}
