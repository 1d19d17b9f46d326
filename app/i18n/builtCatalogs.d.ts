/** What the build knows of the catalogs that have texts. */
declare module 'virtual:catalogs' {
  export const folder: string
  /** By id: part of the file's name, and another one when its texts have changed. */
  export const versions: Record<string, string>
}
