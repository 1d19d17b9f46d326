import { getItemURL } from '@/core/org/entryTypes.ts'
import { decodeUrlText } from '@/core/links/files.ts'
import { lang } from '@/i18n/lang.ts'
import type { ItemRef } from '@api/entries/notifications.ts'

/**
 * A query within a text, whose results are shown as a table or list. The text contains it in the address of a
 * placeholder image.
 */
export interface DataTableSpec {
  type: 'table' | 'list'
  cols: string[]
  headers: string[]
  filter: string[]
  limit?: number
}

export interface DataTableCell {
  content: string
  link?: string
  img?: string
}

type ListedObject = ItemRef & { curentVersion?: { title?: string } }

/** POST meta/getListObjects.json */
export interface ListedObjects {
  objects?: ListedObject[]
  /** By object type, object ID and meta type. */
  metaData?: Record<string, Record<string, Record<string, string[]>>>
}

/**
 * Parses the address of a placeholder image. Its query looks like "c|%title,{Contact}&h|Post,Contact&m|10": columns,
 * headers and maximum number of rows. "f" contains the filters, and "l" stands for a list instead of a table.
 */
export function readDataTable(placeholder: string): DataTableSpec {
  const query = placeholder.slice(placeholder.indexOf('?') + 1)
  const lists: Record<string, string[]> = {}
  const parts = decodeUrlText(query).split('&')
  for (const part of parts) {
    const [key = '', values] = part.split('|')
    if (key && values !== undefined) lists[key] = values.split(',')
  }
  return {
    type: parts.includes('l') ? 'list' : 'table',
    cols: lists.c ?? [],
    headers: lists.h ?? [],
    filter: lists.f ?? [],
    limit: Number(lists.m?.[0]) || undefined,
  }
}

/** Converts a stored value to a table cell. Files are stored by their address, pictures as a complete `<img>` tag. */
function valueCell(value: string): DataTableCell {
  const [, picture] = /^<img [^>]*src="(\/uploads\/[^"]*)"/.exec(value) ?? []
  if (picture) return { content: '', img: picture }
  if (!value.startsWith('/uploads/')) return { content: value }
  const [path = '', query = ''] = value.split('?')
  const title = query.replace('title=', '')
  const fileName = path.slice(path.lastIndexOf('/') + 1)
  return { content: title || fileName, link: value }
}

/** Returns one row for each entry, with the columns of the query. */
export function dataTableRows(spec: DataTableSpec, { objects = [], metaData = {} }: ListedObjects): DataTableCell[][] {
  const listedObjects = objects.slice(0, spec.limit)
  return listedObjects.map(object => {
    const values = metaData[object.type ?? '']?.[object.ID ?? ''] ?? {}
    return spec.cols.map(column => {
      if (column === '%title') {
        return { content: object.curentVersion?.title ?? '', link: `#!${getItemURL(object)}` }
      }
      return valueCell(lang.list([values[column] ?? []].flat()))
    })
  })
}
