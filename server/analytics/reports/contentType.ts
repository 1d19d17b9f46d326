const types: Record<string, string> = {
  pdf: 'application/pdf',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

/** Of a report, by its name. */
export const contentTypeOf = (title: string): string => types[title.split('.').at(-1)!]!
