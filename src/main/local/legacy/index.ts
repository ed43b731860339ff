export { bootstrapLocal } from './bootstrap.ts';
