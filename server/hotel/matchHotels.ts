import { byName, type Named } from './renamedRows.ts'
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
 * Finds the hotel of each file. Hotels can't be removed: so in case of doubt, the file gets a mistake instead. Then no
 * new hotel is opened, and none gets the rooms of another one.
 *
 * | Name in the file           | Hotels without a file              | Result                                       |
 * | -------------------------- | ---------------------------------- | -------------------------------------------- |
 * | known, or "Formerly" is    | any                                | this hotel                                   |
 * | none                       | only this one, and only this file  | this hotel (otherwise a mistake)             |
 * | new                        | none                               | a new hotel                                  |
 * | new                        | one hotel, without rooms           | this hotel; further new files open new ones  |
 * | new, and no other file is  | one, still with the default name   | this hotel, which gets its name now          |
 * | new                        | all other cases                    | a mistake: one of them may have been renamed |
 *
 * Files are undefined if they have mistakes, and not even their name can be read. They may belong to any hotel: until
 * they are corrected, no new name gets an existing hotel. Two files for the same hotel are a mistake, too.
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
