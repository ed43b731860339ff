import * as z from 'zod/mini';

export const PILOT_UNIVERSITIES = [
  { code: 'TARVEL', nameEn: 'Tarvel University', nameKo: '타르벨대학교' },
  { code: 'MIRODA', nameEn: 'Miroda University', nameKo: '미로다대학교' },
  { code: 'BELCAR', nameEn: 'Belcar University', nameKo: '벨카르대학교' },
  { code: 'QADRIM', nameEn: 'Qadrim Institute of Science and Technology', nameKo: '카드림과학기술원' },
] as const;

export const UniversityCodeSchema = z.enum(PILOT_UNIVERSITIES.map(({ code }) => code));

export const UniversitySchema = z.object({
  id: z.guid(),
  code: UniversityCodeSchema,
  nameEn: z.string(),
  nameKo: z.string(),
});
