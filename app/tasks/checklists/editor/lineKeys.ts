/** Where somebody is who types an item. */
export interface Line {
  isFilled: boolean
  isFirst: boolean
  /** Nothing that is filled in follows. */
  isEnd: boolean
  isLast: boolean
  /** Since the item was opened. */
  isTyped: boolean
}

/**
 * What a key does there: "next" goes on with the next item, "remove" takes the empty one away. Otherwise the key is the
 * browser's own, so that Tab still leads to the settings of an item and out of the list.
 */
export function stepOf(
  key: string,
  { isFilled, isFirst, isEnd, isLast, isTyped }: Line,
): 'next' | 'remove' | undefined {
  if (key === 'Backspace') return isFilled || isFirst ? undefined : 'remove'
  if (!isFilled) return undefined
  return key === 'Enter' || (key === 'Tab' && (isLast || (isEnd && isTyped))) ? 'next' : undefined
}
