/** Migration for older quorls: enables products that new ones have from the start. */
export const enableProductsSql = (products: string[]): string =>
  products
    .map(
      product => `UPDATE quorls SET products = json_insert(products, '$[#]', '${product}')
    WHERE products NOT LIKE '%"${product}"%';`,
    )
    .join('\n')
