import { day } from './time.ts'

/** Logos and portraits are open to everybody: a login page shows them, and a browser fetches them by itself. */
export const pictureFolder = 'images'

/** A changed picture gets a new address (`v=`), so browsers may keep the old one. */
export const pictureAge = 30 * day

/** Each step begins with a letter or a digit: no way leads out of the folder, nor to a hidden file. */
export const isPicture = (path: string) => /^images(\/[A-Za-z0-9][\w.-]*)+$/.test(path)
