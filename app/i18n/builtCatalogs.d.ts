/** The text catalogs that the build has created. */
declare module 'virtual:catalogs' {
  export const folder: string
  /** The part of each catalog's file name that changes with its texts, by catalog ID. */
  export const versions: Record<string, string>
}
