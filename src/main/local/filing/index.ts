export { materialCategories, passOnMaterialCategory, setMaterialCategory } from './categories.ts';
export { categoryFolders, materialLocations, organizeCourseMaterials } from './folders.ts';
export { executeOrganizedQuery } from './organized-query.ts';
