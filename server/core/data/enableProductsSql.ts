/** Returns a migration that enables products in existing hotels. New hotels have them from the start. */
export const enableProductsSql = (products: string[]): string =>
  products
    .map(
      product => `UPDATE quorls SET products = json_insert(products, '$[#]', '${product}')
    WHERE products NOT LIKE '%"${product}"%';`,
    )
    .join('\n')
