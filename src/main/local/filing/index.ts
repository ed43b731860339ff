export { materialCategories, setMaterialCategory } from './categories.ts';
export { materialLocations, organizeCourseMaterials } from './folders.ts';
export { executeOrganizedQuery } from './organized-query.ts';
