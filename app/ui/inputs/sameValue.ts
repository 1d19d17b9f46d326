const isItem = (part: object): part is { type: string; ID: unknown; name: string } => 'type' in part && 'ID' in part

/**
 * A form's value as a text, to be compared with others. People and places go by their numbers: who gets another name stays
 * the same. A text that can't be read isn't the same as nothing.
 */
export const written = (value: unknown): string | undefined =>
  JSON.stringify(value, (_, part: unknown) => {
    if (Number.isNaN(part)) return 'unreadable'
    if (!(part instanceof Object) || !isItem(part)) return part
    return `${part.type} ${String(part.ID ?? part.name)}`
  })

export const sameValue = (one: unknown, other: unknown): boolean => written(one) === written(other)
