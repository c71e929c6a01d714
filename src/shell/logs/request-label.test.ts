import { expect, test } from 'vitest';
import { humanize } from './request-label.ts';

const OBMB = 'https://server.example/zadader/servlet/OBMB?qorBT=OB&json=T&';

test.each([
  ['https://server.example/zadader/servlet/login', 'Login'],
  [`${OBMB}logout=T`, 'Logout'],
  [`${OBMB}QORSrch=none&subTT=WOList&sr=1`, 'Check server availability'],
  [`${OBMB}subTT=WOList&sr=4711`, 'Download Work Order #4711'],
  [`${OBMB}subTT=WOList&extMappingJSON=%5B%5D`, 'Download Work Order'],
  [`${OBMB}subTT=WOList&ids_only=1`, 'Download My Work Orders metadata '],
  [`${OBMB}subTT=WOList&qt=qtua&ids_only=1`, 'Download Unassigned Work Orders metadata '],
  [`${OBMB}subTT=CreateMaterial&fsbmt=submitCreateMaterial`, 'Create Material on the fly'],
  [`${OBMB}subTT=GetBuildingList&id_site=7`, 'Download data for Building 7'],
  [`${OBMB}subTT=GetSectionQuestions&sr=5&qsid=9`, 'Download Section #9 for Inspection #5'],
  [`${OBMB}subTT=UpdateWO&fsbmt=submitArrival&sr=5`, 'Arrival for work order 5'],
  [`${OBMB}subTT=NewInc&fsbmt=submitNewIncident&extMappings=1`, 'New incident'],
  [`${OBMB}subTT=TenantComm&fsbmt=createAnnouncement`, 'New announcement'],
])('says what %s was for', (url, label) => {
  expect(humanize({ url })).toBe(label);
  if (!url.includes('?')) return;
  const [address = '', data = ''] = url.split('?');
  expect(humanize({ url: address, data })).toBe(label);
});

test.each([
  `${OBMB}subTT=SomethingNew`,
  `${OBMB}subTT=GetBuildingList&ids_only=2`,
  `${OBMB}fsbmt=submitCreateMaterial`,
])('lets %s stand for itself', (url) => {
  expect(humanize({ url })).toBe(url);
});
