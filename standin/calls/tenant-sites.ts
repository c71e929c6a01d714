/** The sites and photo galleries where the organization talks to its tenants. */
const SITES = {
  'Northbank Tenant News': ['Lobby Art', 'Summer Party', 'Renovation'],
  'Riverside Medical Pavilion': ['Health Fair'],
};

export function listTenantSites(): object {
  return {
    data: Object.entries(SITES).map(([sitePwName, galleries], index) => ({
      sitePwId: 70 + index,
      sitePwName,
      photoGalleries: galleries.map((name, place) => ({ id: (70 + index) * 10 + place, name })),
    })),
  };
}
