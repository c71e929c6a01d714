/** The sites and photo galleries where the organization talks to its tenants. */
const SITES = {
  'Northbank Tenant News': ['Lobby Art', 'Summer Party', 'Renovation'],
  'Riverside Medical Pavilion': ['Health Fair'],
};

export const TENANT_SITES = Object.entries(SITES).map(([name, galleries], index) => ({
  id: 70 + index,
  name,
  galleries: galleries.map((gallery, place) => ({ id: (70 + index) * 10 + place, name: gallery })),
}));
