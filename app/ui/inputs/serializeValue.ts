const isItem = (part: object): part is { type: string; ID: unknown; name: string } => 'type' in part && 'ID' in part

/**
 * Serializes the value of a form field, to compare it with others. Users and places are identified by their IDs, so
 * renaming them makes no difference. Text that couldn't be parsed (NaN) differs from an empty field.
 */
export const written = (value: unknown): string | undefined =>
  JSON.stringify(value, (_, part: unknown) => {
    if (Number.isNaN(part)) return 'unreadable'
    if (!(part instanceof Object) || !isItem(part)) return part
    return `${part.type} ${String(part.ID ?? part.name)}`
  })

export const sameValue = (value: unknown, otherValue: unknown): boolean => written(value) === written(otherValue)
