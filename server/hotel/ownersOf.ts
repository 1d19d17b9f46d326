import { byName, type Named } from './byName.ts'
import { sameName, type FileSettings } from './hotelFile.ts'

export interface Hotel extends Named {
  kind: string
  hasRooms: 0 | 1
}

/** Without a hotel it opens a new one. */
interface Owner {
  hotel?: Hotel
  mistake?: string
}

/**
 * Which hotel each file is about. One that doesn't even tell its name today may be about any. Since no hotel can be
 * removed, none opens in doubt, nor does one get the rooms of another.
 */
export function ownersOf(files: (FileSettings | undefined)[], hotels: Hotel[], usualName: string): Owner[] {
  const known = byName(hotels)
  const isOnly = files.length === 1 && hotels.length === 1
  const named = files.map(file =>
    file?.name
      ? (known.get(sameName(file.name)) ?? known.get(sameName(file.formerly ?? '')))
      : file && isOnly
        ? hotels[0]
        : undefined,
  )
  const keys = files.map((file, at) => named[at]?.ID ?? sameName(file?.name ?? ''))
  const newFiles = files.filter((file, at) => file?.name && !named[at])
  const left = hotels.filter(hotel => !named.includes(hotel))

  /** A hotel that has nothing yet can become any. Its first file may also have told its rooms without its name. */
  const isFree = ({ name, kind, hasRooms }: Hotel) =>
    kind === 'hotel' && (!hasRooms || (name === usualName && newFiles.length === 1))
  const free = left.length === 1 && isFree(left[0]!) ? left[0] : undefined
  const isInDoubt = files.includes(undefined)

  return files.map((file, at) => {
    if (!file) return {}
    const { name, kind } = file
    const hotel = named[at] ?? (file === newFiles[0] && !isInDoubt ? free : undefined)
    if (!name && !hotel) return { mistake: 'Which of the hotels is it? Its name belongs into the row "Hotel"' }
    if (keys.indexOf(keys[at]!) !== keys.lastIndexOf(keys[at]!))
      return { mistake: `Another file is about "${name}", too` }
    if (kind === 'office' && hotel?.hasRooms) return { mistake: `"${hotel.name}" has rooms, so it is no head office` }
    if (free && isInDoubt && !hotel) return { mistake: `"${name}" opens as soon as no other file has mistakes` }
    if (hotel || free || !left.length) return { hotel }
    const names = left.map(one => `"${one.name}"`).join(', ')
    return {
      mistake: `"${name}" is new. Was it called ${names} before? Then write that into a row "Formerly". Otherwise it opens as soon as the folder that HOTEL_FILE names has a file without mistakes for ${names}, too`,
    }
  })
}
