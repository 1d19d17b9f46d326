const types: Record<string, string> = {
  pdf: 'application/pdf',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

/** Returns the content type for the file name of a report. */
export const contentTypeOf = (title: string): string => types[title.split('.').at(-1)!]!
