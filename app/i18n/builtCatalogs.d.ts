/** The catalogs that have texts, as listed by the build. */
declare module 'virtual:catalogs' {
  export const folder: string
  /** By catalog ID: the part of the file name that changes with its texts. */
  export const versions: Record<string, string>
}
