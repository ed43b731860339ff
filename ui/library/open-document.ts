import { useNavigate } from '@tanstack/react-router';
import { useCallback } from 'react';

export function useOpenDocument() {
  const navigate = useNavigate();
  return useCallback(
    (documentId: string) => navigate({ to: '/study/$documentId', params: { documentId } }),
    [navigate],
  );
}
