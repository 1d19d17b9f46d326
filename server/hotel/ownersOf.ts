import { byName, type Named } from './byName.ts'
import { sameName, type FileSettings } from './hotelFile.ts'

export interface Hotel extends Named {
  kind: string
  hasRooms: 0 | 1
}

/** The hotel that a file belongs to. Without `hotel`, the file opens a new one. */
interface HotelMatch {
  hotel?: Hotel
  mistake?: string
}

/**
 * Finds the hotel of each file. A file whose name can't be read may belong to any hotel. Hotels can't be removed: so in
 * case of doubt, no new one is opened, and none gets the rooms of another one.
 */
export function matchHotels(files: (FileSettings | undefined)[], hotels: Hotel[], usualName: string): HotelMatch[] {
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
  const unmatchedHotels = hotels.filter(hotel => !named.includes(hotel))

  /** Whether an unknown name can belong to this hotel: it has no rooms yet, or its first file had rooms but no name. */
  const isAvailable = ({ name, kind, hasRooms }: Hotel) =>
    kind === 'hotel' && (!hasRooms || (name === usualName && newFiles.length === 1))
  const availableHotel =
    unmatchedHotels.length === 1 && isAvailable(unmatchedHotels[0]!) ? unmatchedHotels[0] : undefined
  const isInDoubt = files.includes(undefined)

  return files.map((file, at) => {
    if (!file) return {}
    const { name, kind } = file
    const hotel = named[at] ?? (file === newFiles[0] && !isInDoubt ? availableHotel : undefined)
    if (!name && !hotel) return { mistake: 'Which of the hotels is it? Its name belongs into the row "Hotel"' }
    if (keys.indexOf(keys[at]!) !== keys.lastIndexOf(keys[at]!))
      return { mistake: `Another file is about "${name}", too` }
    if (kind === 'office' && hotel?.hasRooms) return { mistake: `"${hotel.name}" has rooms, so it is no head office` }
    if (availableHotel && isInDoubt && !hotel)
      return { mistake: `"${name}" opens as soon as no other file has mistakes` }
    if (hotel || availableHotel || !unmatchedHotels.length) return { hotel }
    const names = unmatchedHotels.map(one => `"${one.name}"`).join(', ')
    return {
      mistake: `"${name}" is new. Was it called ${names} before? Then write that into a row "Formerly". Otherwise it opens as soon as the folder that HOTEL_FILE names has a file without mistakes for ${names}, too`,
    }
  })
}
