import { filterBy, filterByChoice, filterByDate, filterByNode, filterByQuorl } from '../../entries/reports/filters.ts'
import type { ReportContext } from '../../entries/reports/report.ts'
import { configurationIn } from './configuration.ts'

/** Filters of a report about assets, the same as those of their list. */
export function filtersOfAssets(reader: ReportContext) {
  const { t } = reader.texts
  const statuses = configurationIn(reader.texts).statuses.map(({ key, label }) => ({ value: key, label }))
  return {
    q: filterBy(t('Search', 'tasks'), 'text'),
    name: filterBy(t('Name', 'asset'), 'text'),
    status: filterByChoice(t('Status', 'asset'), statuses),
    typeID: filterByNode(t('Type', 'asset'), 'assetTypes'),
    locationID: filterByNode(t('Location', 'asset'), 'locations'),
    ...filterByQuorl(reader),
    purchaseDate: filterByDate(t('Purchase date', 'asset')),
    firstUseDate: filterByDate(t('First use date', 'asset')),
    warrantyEnd: filterByDate(t('Warranty end', 'asset')),
    endOfLife: filterByDate(t('End of life', 'asset')),
    createTime: filterByDate(t('Create time', 'asset')),
  }
}
